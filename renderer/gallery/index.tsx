/*
 * Draws a page that shows the pieces of the kit, one section at a time. The sections are collected
 * from their folder at build time, and the address hash names the one on show: a link changes the
 * hash, the `hashchange` event updates a signal, and the page follows. The theme can be switched
 * beside the links.
 */
import { MetaProvider } from "@solidjs/meta";
import { createSignal, For, onCleanup, Show } from "solid-js";
import { Dynamic, render } from "solid-js/web";
import { LanguageProvider, UiI18nBridge } from "../foundation/language/context";
import { PlatformProvider } from "../foundation/platform/context";
import { DialogProvider } from "../kit/dialog/stack";
import { Font } from "../kit/fonts/font";
import { ThemeProvider, useTheme } from "../theme/context";
import { platform } from "./platform";
import type { Section } from "./section";

/**
 * `eager` puts the modules themselves into the record instead of functions that load them, so the
 * list below can be built at once. A new file in the folder needs no entry here.
 */
const files = import.meta.glob<Section>("./sections/*.tsx", { import: "default", eager: true });

/**
 * The file name becomes the id: `./sections/buttons.tsx` is reached at `#buttons`. Order follows
 * the titles, not the file names.
 */
const sections = Object.entries(files)
  .map(([path, section]) => ({ id: path.slice("./sections/".length, -".tsx".length), ...section }))
  .sort((a, b) => a.title.localeCompare(b.title));

/**
 * Call it while a component is being set up, since `onCleanup` needs an owner to remove the
 * listener with.
 */
function createHash() {
  const read = () => location.hash.slice(1);
  const [hash, setHash] = createSignal(read());
  const follow = () => setHash(read());
  window.addEventListener("hashchange", follow);
  onCleanup(() => window.removeEventListener("hashchange", follow));
  return hash;
}

function Gallery() {
  const hash = createHash();
  const theme = useTheme();
  // An empty or unknown hash falls back to the first section by title, whose link is then marked
  // as current too. Without sections it is `undefined`, and the main area stays empty.
  const shown = () => sections.find(({ id }) => id === hash()) ?? sections[0];

  return (
    <div class="gallery">
      <nav class="gallery-nav">
        <For each={sections}>
          {(section) => (
            <a
              href={`#${section.id}`}
              aria-current={section.id === shown()?.id ? "page" : undefined}
            >
              {section.title}
            </a>
          )}
        </For>
        <label>
          Theme of the page
          <select
            value={theme.themeId()}
            onChange={(event) => theme.setTheme(event.currentTarget.value)}
          >
            <For each={theme.ids()}>{(id) => <option value={id}>{theme.name(id)}</option>}</For>
          </select>
        </label>
      </nav>
      <main class="gallery-page">
        <Show when={shown()}>
          {(section) => (
            <>
              <h1>{section().title}</h1>
              <Dynamic component={section().component} />
            </>
          )}
        </Show>
      </main>
    </div>
  );
}

const host = document.getElementById("root");
if (host) {
  // `Gallery` calls `useTheme`, so it has to stay inside `ThemeProvider`.
  render(
    () => (
      <MetaProvider>
        <Font />
        <PlatformProvider value={platform}>
          <LanguageProvider locale="fr">
            <UiI18nBridge>
              <ThemeProvider defaultTheme="tolvo">
                <DialogProvider>
                  <Gallery />
                </DialogProvider>
              </ThemeProvider>
            </UiI18nBridge>
          </LanguageProvider>
        </PlatformProvider>
      </MetaProvider>
    ),
    host,
  );
}
