/*
 * Checks the offered sounds against the real audio files and the English texts, and what playing
 * gives back for valid and invalid ids.
 */
import { expect, test } from "vitest";
import { appDictEn } from "../../i18n/en";
import { playSoundById, SOUND_OPTIONS, soundSrc } from "./sounds";

async function decode(id: string) {
  // The tests' own server has the pages' public files under another address.
  const file = await fetch(`/renderer/public${await soundSrc(id)}`);
  // Serves for decoding only, so a single frame is enough; nothing is rendered.
  const context = new OfflineAudioContext(1, 1, 44_100);
  const sound = await context.decodeAudioData(await file.arrayBuffer());
  // The loudest level of the first channel, whichever its sign, on a scale where 1 is full.
  const peak = sound.getChannelData(0).reduce((most, level) => Math.max(most, Math.abs(level)), 0);
  return { id, duration: sound.duration, peak };
}

test("every sound that is offered has its name, and is short and quiet", async () => {
  // The families add up as 10 + 10 + 7 + 12 + 6.
  expect(SOUND_OPTIONS).toHaveLength(45);
  for (const { label } of SOUND_OPTIONS) expect(appDictEn).toHaveProperty([label]);
  const sounds = await Promise.all(SOUND_OPTIONS.map(({ id }) => decode(id)));
  const outliers = sounds.filter(
    ({ duration, peak }) => duration < 0.2 || duration > 1 || peak < 0.1 || peak > 0.4,
  );
  expect(outliers).toEqual([]);
});

test("no sound is played for none, or for one that there isn't", async () => {
  expect(await playSoundById("none")).toBeUndefined();
  expect(await playSoundById(undefined)).toBeUndefined();
  const stop = await playSoundById("taptones-01");
  // A function comes back even if the browser refuses to play, since playSound doesn't wait for
  // that.
  expect(stop).toBeTypeOf("function");
  stop?.();
});
