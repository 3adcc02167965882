const prefixes = {
  session: "ses",
  message: "msg",
  permission: "per",
  user: "usr",
  part: "prt",
  pty: "pty",
} as const;

type IdKind = keyof typeof prefixes;

const letters = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
const LENGTH = 26;
const TIME_DIGITS = 12;
/** Greatest value of the time field: it starts anew every 795 days. */
const TIME_MASK = 0xffff_ffff_ffffn;

let lastMillisecond = 0;
let counter = 0;

function create(kind: IdKind, descending: boolean): string {
  const now = Date.now();
  if (now !== lastMillisecond) {
    lastMillisecond = now;
    counter = 0;
  }
  counter++;
  const value = BigInt(now) * 4096n + BigInt(counter);
  const time = (descending ? ~value : value) & TIME_MASK;
  const random = crypto.getRandomValues(new Uint8Array(LENGTH - TIME_DIGITS));
  const tail = Array.from(random, (byte) => letters[byte % letters.length]).join("");
  return `${prefixes[kind]}_${time.toString(16).padStart(TIME_DIGITS, "0")}${tail}`;
}

function generateID(kind: IdKind, descending: boolean, given?: string): string {
  if (!given) return create(kind, descending);
  if (given.startsWith(prefixes[kind])) return given;
  throw new Error(`ID ${given} does not start with ${prefixes[kind]}`);
}

/** Ids of records that the page makes before the agent server has seen them; they sort by time. */
export const Identifier = {
  ascending: (kind: IdKind, given?: string) => generateID(kind, false, given),
  descending: (kind: IdKind, given?: string) => generateID(kind, true, given),
  /** Sorts behind the newest one also when the clock was put back, or the times in ids begin anew. */
  after(kind: IdKind, newest = ""): string {
    const id = create(kind, false);
    return id > newest ? id : `${newest}0`;
  },
};

/** Browsers offer random UUIDs to secure pages only. */
export function uuid(): string {
  if (globalThis.isSecureContext !== false && crypto.randomUUID) return crypto.randomUUID();
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
}
