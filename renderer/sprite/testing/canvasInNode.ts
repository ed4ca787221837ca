// Import first in tests that draw: real canvases and pixels outside a browser.
import { Canvas, ImageData } from '@napi-rs/canvas';

Object.assign(globalThis, { OffscreenCanvas: Canvas, ImageData });
