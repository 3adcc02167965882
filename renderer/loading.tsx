/*
 * Draws the title into the root element, if there is one.
 */
import { render } from "solid-js/web";

const host = document.getElementById("root");
if (host) render(() => <h1>Tolvo</h1>, host);
