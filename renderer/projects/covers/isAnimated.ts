/** Whether the image has several frames. One that can't be decoded counts as still. */
export async function isAnimated(file: Blob): Promise<boolean> {
  try {
    const decoder = new ImageDecoder({ data: await file.arrayBuffer(), type: file.type });
    try {
      await Promise.all([decoder.tracks.ready, decoder.completed]);
      return (decoder.tracks.selectedTrack?.frameCount ?? 1) > 1;
    } finally {
      decoder.close();
    }
  } catch {
    return false;
  }
}
