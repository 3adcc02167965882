import type { TextKey } from "../../i18n/dictionary";

const families = { alert: 10, "bip-bop": 10, taptones: 7, nope: 12, yup: 6 };

/** Every sound that the user may choose; their texts are "Alert 01" and so on. */
export const SOUND_OPTIONS = Object.entries(families).flatMap(([family, count]) =>
  Array.from({ length: count }, (_, index) => {
    const number = String(index + 1).padStart(2, "0");
    const label = `sound.option.${family.replace("-", "")}${number}` as TextKey;
    return { id: `${family}-${number}`, label };
  }),
);

const assets = import.meta.glob<string>("./sounds/*.aac", { query: "?url", import: "default" });

const addresses = new Map<string, Promise<string | undefined>>();

/** Where a sound can be played from; its file is fetched with the first wish for it. */
export function soundSrc(id: string | undefined): Promise<string | undefined> {
  const load = assets[`./sounds/${id}.aac`];
  if (!id || !load) return Promise.resolve(undefined);
  const address = addresses.get(id) ?? load().catch(() => undefined);
  addresses.set(id, address);
  return address;
}

/** Plays an address; what it gives back ends the sound. */
export function playSound(src: string | undefined): (() => void) | undefined {
  if (!src || typeof Audio === "undefined") return undefined;
  const audio = new Audio(src);
  // A page that the user hasn't touched yet may be refused.
  audio.play().catch(() => {});
  return () => {
    audio.pause();
    audio.currentTime = 0;
  };
}

export const playSoundById = async (id: string | undefined) => playSound(await soundSrc(id));
