import { render } from "solid-js/web";
import { LoadingWindow } from "./loading-window";

const host = document.getElementById("root");
if (host) render(() => <LoadingWindow api={window.api} />, host);
