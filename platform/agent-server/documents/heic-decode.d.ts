/**
 * Types the decoder's default export: encoded bytes in, size and pixels out.
 */
declare module "heic-decode" {
  export default function decode(input: {
    buffer: Uint8Array;
  }): Promise<{ width: number; height: number; data: Uint8ClampedArray }>;
}
