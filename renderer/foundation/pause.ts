/** Lets the page go on for a while; without a time, for one turn of its other work. */
export const pause = (ms = 0) => new Promise<void>((done) => setTimeout(done, ms));

/** A press that comes sooner was meant before anybody could read what was just told. */
export const untilRead = () => pause(700);
