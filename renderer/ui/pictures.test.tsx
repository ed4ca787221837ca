import { fireEvent, render, screen } from '@testing-library/react';
import { describe, expect, it } from 'vitest';
import { Avatar } from './Avatar';
import { Image } from './Image';
import { PluginIcon } from './PluginIcon';
import { pluginIconPath } from './pluginMedia';

const shown = () => document.querySelector('img')?.getAttribute('src');
const fail = () => fireEvent.error(document.querySelector('img') as Element);

describe('Image', () => {
  it('loads the smaller copy of a shared picture, but never in place of a moving one', () => {
    const path = pluginIconPath('code.godot');
    const { rerender } = render(<Image src={path} alt="" />);
    expect(shown()).toBe('/shared-assets/generated/thumbnails/plugins/icons/code.godot-128.webp');
    rerender(<Image src={path} alt="" animated />);
    expect(shown()).toBe(path);
  });
});

describe('PluginIcon', () => {
  it('goes from its own picture over the shared files to the glyph, and starts again for another plugin', () => {
    const icon = (type: string) => <PluginIcon pluginType={type} category="code" src="https://cdn.example/icon.png" />;
    const { rerender } = render(icon('code.new'));
    const tried = [shown()];
    for (let step = 0; step < 3; step++) {
      fail();
      tried.push(shown());
    }
    expect(tried).toEqual([
      'https://cdn.example/icon.png',
      '/shared-assets/plugins/icons/code.new.png',
      '/shared-assets/plugins/icons/code.new.webp',
      undefined,
    ]);
    expect(document.querySelector('svg')).not.toBeNull();
    rerender(icon('code.other'));
    expect(shown()).toBe('https://cdn.example/icon.png');
  });
});

describe('Avatar', () => {
  it('shows a user icon without a picture that loads, and tries every new address', () => {
    const { rerender } = render(<Avatar name="Mina" src="  " />);
    expect([screen.getByRole('img', { name: 'Mina' }).tagName, shown()]).toEqual(['SPAN', undefined]);
    rerender(<Avatar name="Mina" src="/a.png" />);
    fail();
    expect(shown()).toBeUndefined();
    rerender(<Avatar name="Mina" src="/b.png" />);
    expect(shown()).toBe('/b.png');
  });
});
