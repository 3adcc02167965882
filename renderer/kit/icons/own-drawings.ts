import drawings from "./outline-icons.json";

/** In a build only those that code names are left here: `scripts/lib/own-icons.mjs`. */
export const ownDrawings = drawings;
export const iconNames = Object.keys(drawings);
