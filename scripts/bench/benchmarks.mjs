import { answers } from "./answers.mjs";
import { growth } from "./growth.mjs";
import { liveSync } from "./live-sync.mjs";
import { long } from "./long.mjs";
import { many } from "./many.mjs";
import { piece } from "./piece.mjs";
import { start } from "./start.mjs";
import { switching } from "./switch.mjs";

/** Every benchmark by its name; it prints its figures and tells whether they are within bounds. */
export const benchmarks = {
  start,
  switch: switching,
  "live-sync": liveSync,
  answers,
  long,
  piece,
  growth,
  many,
};
