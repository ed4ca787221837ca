/** Those that keep a skeleton and what it does come first. */
export const movingFormats = ['glb', 'gltf', 'fbx'] as const;
export const formats = [...movingFormats, 'obj', 'stl', 'usdz', '3mf'] as const;
export type Format = (typeof formats)[number];
