/*
 * Sets up a window's root: the base providers are drawn at once, the interface only when the boot
 * answers have resolved. Language and server are asked side by side, and the last company's books
 * are opened once the server has answered. A failed start is thrown where `answers()` is read,
 * which is inside the error boundary of the base providers.
 */
import { createResource, createSignal, onCleanup, onMount, Show } from "solid-js";
import { provisionFactoryAnalyses } from "../../analytics/factory/provision";
import type { Locale } from "../../foundation/language/locales";
import { PlatformProvider } from "../../foundation/platform/context";
import { createPlatform } from "../../foundation/platform/create-platform";
import { tolvoGlobal } from "../../foundation/platform/local-server";
import type { Platform } from "../../foundation/platform/platform";
import { announce } from "../../foundation/window-events";
import type { createPageZoom } from "../../foundation/zoom/page-zoom";
import { AppBaseProviders } from "../providers";
import { type BootAnswers, readBootAnswers, readLanguage } from "./answers";
import { AppInterface } from "./interface";
import { openExternalLinks } from "./page-hooks";

async function openLastBooks(platform: Platform) {
  const siren = await platform.getLastSessionSiren();
  if (siren) await platform.ensureDatabase(siren);
}

/** Starts a window: the base at once, the interface when the desktop has answered. */
export function Boot(props: { zoom: ReturnType<typeof createPageZoom> }) {
  const { api } = window;
  const platform = createPlatform(api, props.zoom, provisionFactoryAnalyses);
  const [locale, setLocale] = createSignal<Locale>();

  const [answers] = createResource(async (): Promise<BootAnswers> => {
    // Started here and awaited last, so that it costs no extra time. A store that can't be read
    // leaves the locale unset and does not fail the start.
    const language = readLanguage(platform.storage).then(setLocale, () => {});
    // The credentials go onto the page's global object as soon as they come, while the other
    // answers may still be pending.
    const answers = await readBootAnswers(api, platform, ({ url, password }) => {
      const page = tolvoGlobal();
      page.serverUrl = url;
      if (password) page.serverPassword = password;
    });
    // The books of the last company open while the splash shows; the layout then joins this.
    void openLastBooks(platform).catch(() => {});
    // Holds the interface until `setLocale` has run, so that its first drawing has the stored
    // language.
    await language;
    return answers;
  });

  onMount(() => {
    // Each call returns the function that ends its listening; the cleanup below runs them all.
    const stop = [
      openExternalLinks(platform.openLink),
      api.onTolvoPiecesDetected((found) => announce("tolvo-pieces-detected", found)),
      api.onTolvoPostgresHealth((health) => announce("tolvo-postgres-health", health)),
    ];
    onCleanup(() => {
      for (const end of stop) end();
    });
  });

  return (
    <PlatformProvider value={platform}>
      <AppBaseProviders locale={locale()}>
        <Show when={answers()}>{(ready) => <AppInterface answers={ready()} />}</Show>
      </AppBaseProviders>
    </PlatformProvider>
  );
}
