import { compressToUTF16, decompressFromUTF16 } from 'lz-string';

/** Makes a long text short. The result holds valid characters only: some browsers alter others when they store them. */
export function compress(text: string): string {
  return compressToUTF16(text);
}

export function decompress(compressed: string): string | null {
  return decompressFromUTF16(compressed);
}
