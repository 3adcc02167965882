/** Lets the page go on for a while; without a time, for one turn of its other work. */
export const pause = (ms = 0) => new Promise<void>((done) => setTimeout(done, ms));
