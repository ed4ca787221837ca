/** Those that keep a skeleton and what it does come first. */
export const movingFormats = ['glb', 'gltf', 'fbx', 'usdz'] as const;
export const formats = [...movingFormats, 'obj', 'stl', '3mf'] as const;
export type Format = (typeof formats)[number];
