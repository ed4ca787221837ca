type ModelFormat = 'gltf' | 'fbx';

/** The name behind "#" tells the format of addresses that have no file name of their own. */
export function detectModelFormat(url: string): ModelFormat {
  let name = url;
  try {
    const { hash, pathname } = new URL(url, 'http://model.invalid');
    name = hash.length > 1 ? decodeURIComponent(hash.slice(1)) : pathname;
  } catch {
    // Not a valid address: all of it counts as the name.
  }
  return /\.fbx$/i.test(name) ? 'fbx' : 'gltf';
}
