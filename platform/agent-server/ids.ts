import { randomBytes } from "node:crypto";

export type IdPrefix = "ses" | "msg" | "prt" | "per" | "que";

const letters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
/** The time in an id has 48 bits and starts anew every 795 days. */
const cycle = 2 ** 48;

let latest = 0;

/** Ids made one after the other ascend as text; those of sessions descend, the newest first. */
export function newID(prefix: IdPrefix): string {
  latest = Math.max(latest + 1, Date.now() * 4096);
  const time = latest % cycle;
  return withTime(prefix, prefix === "ses" ? cycle - 1 - time : time);
}

/** An id above another one, which a page whose clock runs ahead may have made. */
export function idAbove(prefix: IdPrefix, other: string | undefined): string {
  const id = newID(prefix);
  if (other === undefined || id > other) return id;
  const time = Number.parseInt(other.slice(prefix.length + 1, prefix.length + 13), 16);
  return Number.isNaN(time) || time + 1 >= cycle ? `${other}0` : withTime(prefix, time + 1);
}

function withTime(prefix: IdPrefix, time: number): string {
  const random = Array.from(randomBytes(14), (byte) => letters[byte % letters.length]).join("");
  return `${prefix}_${time.toString(16).padStart(12, "0")}${random}`;
}
