// @vitest-environment node
import { expect, it } from 'vitest';
import { mergeTexts } from './mergeTexts';

const script = (...functions: string[]) => `extends Node\n\n\n${functions.join('\n\n')}`;
const scene = (resources: string, nodes: string, settings = 'load_steps=2 format=3') =>
  `[gd_scene ${settings}]\n\n[ext_resource path="res://a.png" id="1"]\n${resources}\n[node name="Boat" type="Node2D"]\n${nodes}`;
const picture = (id: number, type = 'png') => `[ext_resource path="res://${id}.${type}" id="${id}"]\n`;
const node = (name: string, type = 'Node2D') => `\n[node name="${name}" type="${type}" parent="."]\n`;

const jump = 'func jump():\n\tup()\n#\tover()\n\n\tland()\n';
const duck = 'func duck():\n\tdown()\n\tland()\n';
const fly = '## As a bird.\nfunc fly():\n\tup()\n\n\tland()\n';
const [mine, shout] = ['\tmine()\n', '\tshout()\n'];
const leap = jump.replace('jump', 'leap');
const softDuck = duck.replace('land()', 'land(2)');

const type = (name: string, body = 'Wait();') =>
  `public class ${name}\n{\n    void Update()\n    {\n        ${body}\n    }\n}\n`;
const shade = (name: string, more = '') => `void ${name}() {\n\tmix();\n${more}}\n`;
const method = (name: string, does: string) => `${name}() {\n${does}}\n`;
const item = (name: string, price = 1) => `  "${name}": {\n    "price": ${price}\n  }`;
const items = (...all: string[]) => `{\n${all.join(',\n')}\n}\n`;

const agent = {
  'adds a function at the end': [script(jump, duck), script(jump, duck, fly)],
  'adds a line to a function': [script(jump, duck), script(jump + shout, duck)],
  'changes a line that is there twice': [script(jump, duck), script(jump, softDuck)],
  'deletes a function': [script(jump, duck), script(jump)],
  'adds a resource': [scene('', ''), scene(picture(2), '', 'load_steps=3 format=3')],
  'adds a node': [scene('', ''), scene('', node('Sail'))],
  'changes a member that two types have': [type('Boat') + type('Ship'), type('Boat') + type('Ship', 'Sail();')],
  'adds a line to a shader': [shade('vertex') + shade('light'), shade('vertex') + shade('light', mine)],
  'changes one part of a type': [
    type('Boat') + type('Boat', 'Row();'),
    type('Boat', 'Sail();') + type('Boat', 'Row();'),
  ],
  'adds a line to a method': [method('jump', mine), method('jump', mine + shout)],
  'changes an entry': [items(item('bow'), item('axe')), items(item('bow'), item('axe', 2))],
  'adds an entry': [items(item('bow')), items(item('bow'), item('axe'))],
} as const;

it.each<[keyof typeof agent, people: string, own: string, merged: string | null]>([
  ['adds a function at the end', 'go on in the last one', script(jump, duck + mine), script(jump, duck + mine, fly)],
  ['adds a function at the end', 'add one there, too', script(jump, duck, leap), script(jump, duck, leap, fly)],
  ['adds a function at the end', 'delete the last one', script(jump), script(jump, fly)],
  ['adds a function at the end', 'have it already', script(jump, duck, fly), script(jump, duck, fly)],
  [
    'adds a function at the end',
    'add another one of its name',
    script('func fly() -> void:\n\tpass\n', jump, duck),
    null,
  ],
  [
    'adds a function at the end',
    'write with Windows',
    `\ufeff${script(jump, duck)}\tmine()`.replaceAll('\n', '\r\n'),
    `\ufeff${script(jump, duck + mine, fly)}`,
  ],
  ['adds a line to a function', 'double it below', script(jump, leap, duck), script(jump + shout, leap, duck)],
  ['adds a line to a function', 'double it above', script(leap, jump, duck), script(leap, jump + shout, duck)],
  ['adds a line to a function', 'double it and rename both', script(leap, leap.replace('leap', 'hop'), duck), null],
  ['adds a line to a function', 'double it as it is', script(jump, jump, duck), null],
  ['adds a line to a function', 'move it', script(duck, jump), script(duck, jump + shout)],
  ['adds a line to a function', 'rename it', script(leap, duck), script(leap + shout, duck)],
  ['adds a line to a function', 'delete it', script(duck), null],
  ['adds a line to a function', 'go on there, too', script(jump + mine, duck), null],
  [
    'adds a line to a function',
    'put spaces for tabs',
    script(jump, duck).replaceAll('\t', '    '),
    script(jump + shout, duck).replaceAll('\t', '    '),
  ],
  ['changes a line that is there twice', 'repeat it above', script(jump + jump, duck), script(jump + jump, softDuck)],
  ['changes a line that is there twice', 'move its function', script(duck, jump), script(softDuck, jump)],
  ['changes a line that is there twice', 'write below it', script(jump, duck + mine), script(jump, softDuck + mine)],
  [
    'changes a line that is there twice',
    'change the one above',
    script(jump, duck.replace('down()', 'down(2)')),
    script(jump, softDuck.replace('down()', 'down(2)')),
  ],
  ['changes a line that is there twice', 'double it', script(jump, `${duck}\tland()\n`), null],
  ['changes a line that is there twice', 'change it, too', script(jump, duck.replace('land()', 'land(3)')), null],
  [
    'changes a line that is there twice',
    'put blank lines everywhere',
    script(jump, duck).replaceAll('\n', '\n\n'),
    script(jump, softDuck).replaceAll('\n', '\n\n'),
  ],
  // Another function could look the same.
  ['adds a line to a function', 'rename and move it', script(duck, leap), null],
  ['deletes a function', 'write in another one', script(jump + mine, duck), script(jump + mine)],
  ['deletes a function', 'move it', script(duck, jump), null],
  ['deletes a function', 'go on in it', script(jump, duck + mine), null],
  [
    'adds a resource',
    'add another one',
    scene(picture(3), ''),
    scene(picture(3) + picture(2), '', 'load_steps=3 format=3'),
  ],
  [
    'adds a resource',
    'save the scene for the first time',
    scene('', '', 'load_steps=2 format=3 uid="uid://b"'),
    scene(picture(2), '', 'load_steps=3 format=3 uid="uid://b"'),
  ],
  ['adds a resource', 'add one of its id', scene(picture(2, 'svg'), ''), null],
  ['adds a node', 'add another one', scene('', node('Mast')), scene('', node('Mast') + node('Sail'))],
  ['adds a node', 'add one of its name', scene('', node('Sail', 'Control')), null],
  [
    'changes a member that two types have',
    'put the other one first',
    type('Ship') + type('Boat'),
    type('Ship', 'Sail();') + type('Boat'),
  ],
  [
    'changes a member that two types have',
    'rename the type',
    type('Boat') + type('Yacht'),
    type('Boat') + type('Yacht', 'Sail();'),
  ],
  [
    'adds a line to a shader',
    'put the other function first',
    shade('light') + shade('vertex'),
    shade('light', mine) + shade('vertex'),
  ],
  [
    'changes one part of a type',
    'go on in the same part',
    type('Boat').replace('{', '{\n    int sails;') + type('Boat', 'Row();'),
    type('Boat', 'Sail();').replace('{', '{\n    int sails;') + type('Boat', 'Row();'),
  ],
  [
    'adds a line to a method',
    'double it and change the first one',
    method('jump', '\tup()\n') + method('leap', mine),
    method('jump', `\tup()\n${shout}`) + method('leap', mine),
  ],
  [
    'changes an entry',
    'add one like it above',
    items(item('bow'), item('net'), item('axe')),
    items(item('bow'), item('net'), item('axe', 2)),
  ],
  ['changes an entry', 'delete it', items(item('bow')), null],
  ['adds an entry', 'add another one', items(item('bow'), item('net')), null],
  ['adds an entry', 'change the one above', items(item('bow', 3)), items(item('bow', 3), item('axe'))],
])('an agent %s, and people %s', (does, _, own, merged) => {
  const [base, theirs] = agent[does];
  expect(mergeTexts(base, theirs, own)).toBe(merged);
});
