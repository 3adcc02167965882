import { readFile } from "node:fs/promises";
import { setImmediate as pause } from "node:timers/promises";

/** Photos of phones are heavier than some providers take, and lie on their side. */
const heavy = 1.5 * 1024 * 1024;
/** No model sees more than this. */
const longestSide = 2200;

type Init = (module: WebAssembly.Module) => Promise<void>;

/** A heavy photo as a light and upright one; anything else as it is. */
export async function lighterPhoto(
  photo: Uint8Array,
  mediaType: string,
  limit = heavy,
): Promise<Uint8Array> {
  if (mediaType !== "image/jpeg" || photo.length < limit) return photo;
  const { default: decode, init: initDecode } = await import("@jsquash/jpeg/decode.js");
  const { default: encode, init: initEncode } = await import("@jsquash/jpeg/encode.js");
  await (initDecode as Init)(
    await compile(
      new URL("../../../node_modules/@jsquash/jpeg/codec/dec/mozjpeg_dec.wasm", import.meta.url),
    ),
  );
  await (initEncode as Init)(
    await compile(
      new URL("../../../node_modules/@jsquash/jpeg/codec/enc/mozjpeg_enc.wasm", import.meta.url),
    ),
  );
  try {
    const image = await decode(new Uint8Array(photo).buffer, { preserveOrientation: true });
    await pause();
    const smaller = shrink(image, Math.ceil(Math.max(image.width, image.height) / longestSide));
    await pause();
    const options = { quality: 85, baseline: true, progressive: false };
    return new Uint8Array(await encode(smaller, options));
  } catch {
    return photo;
  }
}

async function compile(file: URL): Promise<WebAssembly.Module> {
  return WebAssembly.compile(await readFile(file));
}

/** Each new point is the average of a square of old ones. */
function shrink(image: ImageData, factor: number): ImageData {
  if (factor <= 1) return image;
  const { data: old, width: row } = image;
  const width = Math.floor(row / factor);
  const height = Math.floor(image.height / factor);
  const data = new Uint8ClampedArray(width * height * 4);
  for (let index = 0; index < data.length; index += 4) {
    const point = index / 4;
    const left = (point % width) * factor;
    const top = Math.floor(point / width) * factor;
    for (let colour = 0; colour < 4; colour += 1) {
      let sum = 0;
      for (let y = top; y < top + factor; y += 1) {
        for (let x = left; x < left + factor; x += 1) sum += old[(y * row + x) * 4 + colour] ?? 0;
      }
      data[index + colour] = sum / factor ** 2;
    }
  }
  return new ImageData(data, width, height);
}
