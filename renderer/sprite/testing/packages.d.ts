// What tests use of packages that come without types.
declare module 'upng-js' {
  interface Decoded {
    width: number;
    height: number;
    frames: { rect: { x: number; y: number; width: number; height: number }; delay: number }[];
    tabs: { acTL?: { num_frames: number; num_plays: number } };
  }
  const UPNG: {
    /** RGBA pixels of each frame; 0 colours keeps all of them. */
    encode(frames: ArrayBuffer[], width: number, height: number, colors: number, delays?: number[]): ArrayBuffer;
    decode(file: ArrayBuffer): Decoded;
    /** The whole picture of each frame. */
    toRGBA8(file: Decoded): ArrayBuffer[];
  };
  export default UPNG;
}

declare module 'gifenc' {
  type Color = [number, number, number] | [number, number, number, number];
  interface FrameOptions {
    palette?: Color[];
    delay?: number;
    transparent?: boolean;
    transparentIndex?: number;
    /** −1 once, 0 for ever. */
    repeat?: number;
    dispose?: number;
  }
  interface Encoder {
    writeFrame(index: Uint8Array, width: number, height: number, options?: FrameOptions): void;
    finish(): void;
    bytes(): Uint8Array<ArrayBuffer>;
  }
  const gifenc: { GIFEncoder(): Encoder };
  export default gifenc;
}
