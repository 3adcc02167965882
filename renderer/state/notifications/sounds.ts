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

/** Where a sound can be played from; nothing for an id that names none. */
export const soundSrc = async (id: string | undefined): Promise<string | undefined> =>
  SOUND_OPTIONS.some((sound) => sound.id === id)
    ? `${import.meta.env.BASE_URL}sounds/${id}.aac`
    : undefined;

/** Plays an address; what it gives back ends the sound. */
function playSound(src: string | undefined): (() => void) | undefined {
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
