/** The part of an asset's id that people can tell apart: "hair male pbr" of lib_hair_male_pbr is "male pbr". */
export const assetName = (assetId: string): string => assetId.split('_').slice(-2).join(' ');
