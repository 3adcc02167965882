/*
 * Draws the loading window and its font into the root element and hands it `window.api`; without
 * that element nothing is drawn.
 */
import { MetaProvider } from "@solidjs/meta";
import { render } from "solid-js/web";
import { Font } from "../../kit/fonts/font";
import { LoadingWindow } from "./loading-window";

const host = document.getElementById("root");
if (host) {
  render(
    () => (
      <MetaProvider>
        <Font />
        <LoadingWindow api={window.api} />
      </MetaProvider>
    ),
    host,
  );
}
