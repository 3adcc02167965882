/** In a build only those that code names are left here: `scripts/lib/own-icons.mjs`. */
export { default as ownDrawings } from "./outline-icons.json";
