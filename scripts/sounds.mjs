import { spawnSync } from "node:child_process";
import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { fail, isStarted, root } from "./lib/project.mjs";

/*
 * Makes the notification sounds. They are short, and equally loud to the ear. Run it after a change of
 * the tunes: `node scripts/sounds.mjs`. It needs ffmpeg.
 */

const folder = join(root, "renderer/public/sounds");
const RATE = 44_100;
/** Mean level of the loudest moment; a calm speaking voice is about twice as loud. */
const LEVEL = 0.07;

/**
 * How a note sounds: its partials as multiple of the pitch, strength, and seconds until it has faded to
 * a third; and how softly it begins, in seconds.
 * @typedef {{ partials: [number, number, number][], attack: number }} Voice
 */

/** @type {Record<string, Voice>} */
const voices = {
  bell: {
    attack: 0.004,
    partials: [
      [1, 1, 0.16],
      [2, 0.35, 0.11],
      [3.01, 0.12, 0.06],
      [5.4, 0.05, 0.03],
    ],
  },
  blip: {
    attack: 0.008,
    partials: [
      [1, 1, 0.05],
      [2, 0.2, 0.03],
    ],
  },
  wood: {
    attack: 0.002,
    partials: [
      [1, 1, 0.07],
      [4, 0.3, 0.025],
      [9.2, 0.08, 0.008],
    ],
  },
  reed: {
    attack: 0.018,
    partials: [
      [1, 1, 0.09],
      [3, 0.3, 0.07],
      [5, 0.1, 0.04],
    ],
  },
  harp: {
    attack: 0.003,
    partials: [
      [1, 1, 0.12],
      [2, 0.5, 0.07],
      [3, 0.25, 0.05],
      [4, 0.1, 0.03],
    ],
  },
};

/**
 * Notes follow each other by the family's step, in seconds; "+" joins notes that sound together and "-"
 * leaves one out.
 * @type {Record<string, { voice: string, step: number, tunes: string[] }>}
 */
const families = {
  alert: {
    voice: "bell",
    step: 0.11,
    tunes: [
      "E5 A5",
      "A5 E5",
      "C5 E5 G5",
      "G5 E5 C5",
      "E5 - E5",
      "C5+E5+G5",
      "D5 A5 D6",
      "A5 B5 A5",
      "F5 - F5 C6",
      "G5 D6 B5 G6",
    ],
  },
  "bip-bop": {
    voice: "blip",
    step: 0.1,
    tunes: [
      "A5 D5",
      "D5 A5",
      "G5 G4",
      "G4 G5",
      "E5 C5 E5",
      "C5 E5 C5",
      "B5 - F#5",
      "F#5 - B5",
      "A5 A5 D5",
      "D5 D5 A5",
    ],
  },
  taptones: {
    voice: "wood",
    step: 0.085,
    tunes: ["C5", "C5 G5", "G5 C5", "E5 E5 E5", "E5 G5 C6", "C6 G5 E5", "C5 - G5 C6"],
  },
  nope: {
    voice: "reed",
    step: 0.13,
    tunes: [
      "E4 C4",
      "G4 D#4",
      "F4 E4",
      "A4 F4 D4",
      "D4 D4",
      "C5 F#4",
      "G4 F4 E4",
      "A#4 E4",
      "E4 - C4",
      "D#4+G4 C4",
      "F4 C#4 F4",
      "A4 G#4 G4 F#4",
    ],
  },
  yup: {
    voice: "harp",
    step: 0.09,
    tunes: ["C5 E5", "G5 C6", "C5 G5", "E5 G5 C6", "D5 F#5 A5", "C5 E5 G5 C6"],
  },
};

const scale = ["C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B"];

/** @param {string} note such as "F#5" */
function pitch(note) {
  const semitones = scale.indexOf(note.slice(0, -1)) + 12 * (Number(note.at(-1)) - 4) - 9;
  return 440 * 2 ** (semitones / 12);
}

/** The mean level of the loudest 50 ms, low tones counting less, as the ear hears them. @param {Float32Array} samples */
function loudness(samples) {
  const window = RATE / 20;
  const slow = Math.exp((-2 * Math.PI * 500) / RATE);
  let [low, sum, loudest] = [0, 0, 0];
  const squares = samples.map((sample) => {
    low = slow * low + (1 - slow) * sample;
    return (sample - low) ** 2;
  });
  squares.forEach((square, index) => {
    sum += square - (squares[index - window] ?? 0);
    loudest = Math.max(loudest, sum);
  });
  return Math.sqrt(loudest / window);
}

/** @param {Voice} voice @param {number} step @param {string} tune */
function play({ partials, attack }, step, tune) {
  const beats = tune.split(" ");
  const ring = 3.5 * Math.max(...partials.map(([, , fade]) => fade));
  const samples = new Float32Array(Math.ceil(((beats.length - 1) * step + ring) * RATE));
  beats.forEach((beat, place) => {
    for (const note of beat === "-" ? [] : beat.split("+")) {
      const start = Math.round(place * step * RATE);
      for (let index = start; index < samples.length; index++) {
        const time = (index - start) / RATE;
        const begin = Math.min(1, time / attack);
        for (const [multiple, strength, fade] of partials) {
          const wave = Math.sin(2 * Math.PI * pitch(note) * multiple * time);
          samples[index] = (samples[index] ?? 0) + begin * strength * Math.exp(-time / fade) * wave;
        }
      }
    }
  });
  const gain = LEVEL / loudness(samples);
  // The last moment fades to silence: a cut would click.
  const end = RATE / 50;
  return samples.map(
    (sample, index) => sample * gain * Math.min(1, (samples.length - index) / end),
  );
}

/** @param {Float32Array} samples @param {string} file */
function encode(samples, file) {
  const raw = ["-f", "f32le", "-ar", String(RATE), "-ac", "1", "-i", "pipe:0"];
  // The encoder's usual way of saving bits makes short notes swell.
  const aac = [
    "-c:a",
    "aac",
    "-aac_coder",
    "fast",
    "-b:a",
    "64k",
    "-fflags",
    "+bitexact",
    "-flags:a",
    "+bitexact",
  ];
  const { status, stderr, error } = spawnSync(
    "ffmpeg",
    ["-v", "error", "-y", ...raw, ...aac, file],
    {
      input: Buffer.from(samples.buffer),
    },
  );
  if (status !== 0) fail(`ffmpeg made no ${file}: ${error ?? stderr}`);
}

if (isStarted(import.meta.url)) {
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true });
  for (const [family, { voice, step, tunes }] of Object.entries(families)) {
    tunes.forEach((tune, index) => {
      const number = String(index + 1).padStart(2, "0");
      const sound = play(/** @type {Voice} */ (voices[voice]), step, tune);
      encode(sound, join(folder, `${family}-${number}.aac`));
    });
  }
}
