/*
 * Starts the page: listeners and page-wide hooks are set up first, and the app is rendered once
 * the style sheets have arrived. The hooks are installed synchronously, so they are in place
 * before `Boot` exists. `zoom` is made here and handed to `Boot`.
 */
import { render } from "solid-js/web";
import { Boot } from "./app/boot/boot";
import { listenForDeepLinks } from "./app/boot/deep-links";
import { triggerMenuCommand } from "./app/boot/menu";
import {
  guardComputedStyle,
  installTolvoResizeObserverLoopErrorFilter,
  keepDoubleClicksTogether,
  selectOnlyWhatWasClicked,
  sendFormsByKey,
} from "./app/boot/page-hooks";
import { initI18n } from "./foundation/language/desktop";
import { createPageZoom } from "./foundation/zoom/page-zoom";
import { keepEarlyFiles } from "./state/prompt/early-files";
import { keepEarlyTyping } from "./state/prompt/early-typing";
import { copyReadably } from "./tables/copied-text";

const { api } = window;
const zoom = createPageZoom(api);

keepEarlyTyping();
keepEarlyFiles();
installTolvoResizeObserverLoopErrorFilter();
// Not awaited: the steps below go on while the language is being set up.
void initI18n();
guardComputedStyle();
keepDoubleClicksTogether();
selectOnlyWhatWasClicked();
sendFormsByKey();
document.addEventListener("copy", copyReadably);
api.onMenuCommand(triggerMenuCommand);
listenForDeepLinks(api);

/** The first mark is painted without the page's sheets; all that follows needs them. */
async function applySheets() {
  const sheets = [...document.querySelectorAll<HTMLLinkElement>("link[media=print]")];
  // A sheet that is already there won't fire `load` again, so only the others are waited for.
  const arrived = sheets.map(
    (link) => link.sheet ?? new Promise((resolve) => link.addEventListener("load", resolve)),
  );
  await Promise.all(arrived);
  // An empty `media` applies to every medium, which turns the print-only sheets on for the screen.
  for (const link of sheets) link.media = "";
}

const host = document.getElementById("root");
if (!host) throw new Error("The page has no root element.");
void applySheets().then(() => render(() => <Boot zoom={zoom} />, host));
