import { render } from "solid-js/web";
import { Boot } from "./foundation/boot/boot";
import { listenForDeepLinks } from "./foundation/boot/deep-links";
import { triggerMenuCommand } from "./foundation/boot/menu";
import {
  guardComputedStyle,
  installTolvoResizeObserverLoopErrorFilter,
} from "./foundation/boot/page-hooks";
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
