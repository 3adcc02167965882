/**
 * Whether the browser tells of the pointer only because the page moved under it. Who scrolls a list by
 * keys while the mouse rests on it means the keys.
 */
export const isResting = (event: MouseEvent) => event.movementX === 0 && event.movementY === 0;
