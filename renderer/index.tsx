import { render } from "solid-js/web";
import { Boot } from "./app/boot/boot";
import { listenForDeepLinks } from "./app/boot/deep-links";
import { triggerMenuCommand } from "./app/boot/menu";
import {
  guardComputedStyle,
  installTolvoResizeObserverLoopErrorFilter,
} from "./app/boot/page-hooks";
import { initI18n } from "./foundation/language/desktop";
import { createPageZoom } from "./foundation/zoom/page-zoom";

const { api } = window;
const zoom = createPageZoom(api);

installTolvoResizeObserverLoopErrorFilter();
void initI18n();
guardComputedStyle();
api.onMenuCommand(triggerMenuCommand);
listenForDeepLinks(api);

const host = document.getElementById("root");
if (!host) throw new Error("The page has no root element.");
render(() => <Boot zoom={zoom} />, host);
