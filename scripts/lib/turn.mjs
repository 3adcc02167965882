import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { setTimeout as pause } from "node:timers/promises";

const SIGN_INTERVAL = 1_000;
/** A busy machine lets signs wait for seconds. */
const SILENCE_LIMIT = 10_000;

/**
 * Does what two processes must not do at once. Whoever has the turn gives signs of life in the file: after a
 * kill the number of its process may be another's, in containers nearly always.
 * @param {string} file
 * @param {() => Promise<void>} work
 * @param {() => void} [onWait] called once when somebody else has the turn
 * @param {number} [silence] milliseconds without a sign after which nobody has it any more
 */
export async function inTurn(file, work, onWait, silence = SILENCE_LIMIT) {
  let last = "";
  let since = performance.now();
  let hasWaited = false;
  while (!take(file)) {
    const sign = read(file);
    if (sign !== last) {
      last = sign;
      since = performance.now();
    } else if (performance.now() - since > silence) {
      rmSync(file, { force: true });
      continue;
    }
    if (!hasWaited) onWait?.();
    hasWaited = true;
    await pause(100);
  }
  let count = 0;
  const signs = setInterval(() => {
    count += 1;
    try {
      writeFileSync(file, `${process.pid} ${count}`);
    } catch {
      // Of a folder where nobody may write, or a full disk, the work itself tells best.
    }
  }, SIGN_INTERVAL);
  const release = () => {
    clearInterval(signs);
    rmSync(file, { force: true });
  };
  process.once("exit", release);
  try {
    await work();
  } finally {
    process.off("exit", release);
    release();
  }
}

/** @param {string} file */
function take(file) {
  try {
    writeFileSync(file, `${process.pid} 0`, { flag: "wx" });
    return true;
  } catch (error) {
    return /** @type {NodeJS.ErrnoException} */ (error).code !== "EEXIST";
  }
}

/** @param {string} file */
function read(file) {
  try {
    return readFileSync(file, "utf8");
  } catch {
    return "";
  }
}
