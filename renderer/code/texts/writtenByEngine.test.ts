// @vitest-environment node
import { expect, it } from 'vitest';
import { MemoryExplorerFileSystem } from '../../withoutHost/memoryExplorerFileSystem';
import { folderOfTexts } from '../testing/folderOfTexts';

const own = `; Engine configuration file.

config_version=4

_global_script_classes=[ {
"base": "Node",
"class": "Foo"
} ]
_global_script_class_icons={
"Foo": ""
}
`;
const people =
  '; Mine\r\nconfig_version=4\r\n[display]\r\nwindow/size/width = 640\r\n[application]\r\nconfig/name="A"\r\n';
const reordered = `${own}\n[application]\n\nconfig/name="A"\n\n[display]\n\nwindow/size/width=640\n`;

it.each([
  ['an engine has begun', 'project.godot', '', own, true],
  ['an engine has put in order', 'project.godot', people, reordered, true],
  ['somebody has changed elsewhere', 'project.godot', people, reordered.replace('640', '800'), false],
  ['somebody has added to elsewhere', 'project.godot', '', `${own}[application]\nconfig/name="B"\n`, false],
  [
    'somebody has given an action elsewhere',
    'project.godot',
    '',
    `${own}[input]\n"my jump"={\n"deadzone": 0.5\n}\n`,
    false,
  ],
  ['that is none', 'notes.txt', '', own, false],
])('saves over a project file that %s without a question: %s', async (_, name, before, now, isSaved) => {
  const fs = new MemoryExplorerFileSystem('/game');
  const id = `/game/${name}`;
  await fs.writeFile(id, before);
  const texts = folderOfTexts(fs);
  await texts.open({ id, name });
  texts.change(id, 'typed');
  await fs.writeFile(id, now);
  await texts.save(id).catch(() => {});
  expect((await fs.readFile(id)) === 'typed').toBe(isSaved);
});
