/*
 * Renders the error page in a browser over a stubbed platform that reports version 0.3.0, then
 * clicks the update button. This covers the way from the check made on mount, through the signal
 * that shows the button, to the platform's update call.
 */
import { render } from "solid-js/web";
import { expect, onTestFinished, test, vi } from "vitest";
import { page } from "vitest/browser";
import { LanguageProvider } from "../../foundation/language/context";
import { loadLocaleDict } from "../../foundation/language/dictionaries";
import { PlatformProvider } from "../../foundation/platform/context";
import { desktopWith } from "../../foundation/testing/under-platform";
import { ErrorPage } from "./error-page";

test("a window that shows nothing else any more offers the next version", async () => {
  // The button is looked up by its French text, so the dictionary has to be there before the page
  // renders.
  await loadLocaleDict("fr");
  const update = vi.fn(async () => {});
  const platform = {
    ...desktopWith({}),
    recordFatalRendererError: async () => {},
    checkUpdate: async () => ({ updateAvailable: true, version: "0.3.0" }),
    update,
  };
  const host = document.body.appendChild(document.createElement("div"));
  const close = render(
    () => (
      <PlatformProvider value={platform}>
        <LanguageProvider locale="fr">
          <ErrorPage error={new Error("Une faute de la page")} />
        </LanguageProvider>
      </PlatformProvider>
    ),
    host,
  );
  // Registered before the click, so the root is disposed even when a later step fails.
  onTestFinished(() => {
    close();
    host.remove();
  });
  await page.getByRole("button", { name: "Mettre à jour vers 0.3.0" }).click();
  expect(update).toHaveBeenCalledOnce();
});
