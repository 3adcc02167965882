import { expect, test } from "vitest";
import { appDictEn } from "../../i18n/en";
import { playSoundById, SOUND_OPTIONS, soundSrc } from "./sounds";

async function duration(id: string): Promise<number> {
  const audio = new Audio(await soundSrc(id));
  await new Promise((done, failed) => {
    audio.onloadedmetadata = done;
    audio.onerror = () => failed(new Error(`${id} can't be played`));
  });
  return audio.duration;
}

test("every sound that is offered has its name, and is short", async () => {
  expect(SOUND_OPTIONS).toHaveLength(45);
  for (const { label } of SOUND_OPTIONS) expect(appDictEn).toHaveProperty([label]);
  const durations = await Promise.all(SOUND_OPTIONS.map(({ id }) => duration(id)));
  expect(Math.min(...durations)).toBeGreaterThan(0.2);
  expect(Math.max(...durations)).toBeLessThan(1.1);
});

test("no sound is played for none, or for one that there isn't", async () => {
  expect(await playSoundById("none")).toBeUndefined();
  expect(await playSoundById(undefined)).toBeUndefined();
  const stop = await playSoundById("taptones-01");
  expect(stop).toBeTypeOf("function");
  stop?.();
});
