export function SpriteExportPanel() {
  return null;
}
