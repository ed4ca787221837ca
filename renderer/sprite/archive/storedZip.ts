export interface ZipEntry {
  name: string;
  data: Uint8Array<ArrayBuffer>;
}

/** Writes zip files without compression. */
export class StoredZipWriter {
  add(_name: string, _data: Uint8Array<ArrayBuffer> | ArrayBuffer): void {
    throw new Error('Not built yet.');
  }

  addText(_name: string, _text: string): void {
    throw new Error('Not built yet.');
  }

  toBlob(): Blob {
    throw new Error('Not built yet.');
  }
}

export function readStoredZip(_bytes: Uint8Array<ArrayBuffer>): ZipEntry[] {
  throw new Error('Not built yet.');
}
