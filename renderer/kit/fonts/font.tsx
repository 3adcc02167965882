import { Link, Style } from "@solidjs/meta";
import { For } from "solid-js";
import { fontFaces, fontUrl } from "./faces";

/** Registers the page's typefaces and fetches at once the two that every page shows. */
export function Font() {
  return (
    <>
      <Style>{fontFaces}</Style>
      <For each={["inter", "BlexMonoNerdFontMono-Regular"]}>
        {(file) => (
          <Link
            rel="preload"
            href={fontUrl(file)}
            as="font"
            type="font/woff2"
            crossorigin="anonymous"
          />
        )}
      </For>
    </>
  );
}
