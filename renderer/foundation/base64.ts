/** Fails for what is no base64. By a plain loop: a scan of 27 MB would else take over a second. */
export function bytesFromBase64(text: string): Uint8Array<ArrayBuffer> {
  const binary = atob(text);
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index);
  return bytes;
}

/** How a folder stands in addresses of pages: its UTF-8 text as base64url without padding. */
export function base64Encode(text: string): string {
  const binary = Array.from(new TextEncoder().encode(text), (byte) => String.fromCharCode(byte));
  return btoa(binary.join("")).replaceAll("+", "-").replaceAll("/", "_").replace(/=+$/, "");
}

/** The text behind such a segment, or nothing for one that holds none. */
export function decode64(segment: string | undefined): string | undefined {
  if (segment === undefined) return undefined;
  try {
    const bytes = bytesFromBase64(segment.replaceAll("-", "+").replaceAll("_", "/"));
    return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
  } catch {
    return undefined;
  }
}
