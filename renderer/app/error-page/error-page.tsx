/*
 * Shows a failure as text and offers ways on: update, restart, export of the logs and, where an
 * address is set, a support link. On mount it forgets the remembered routes, asks the platform for
 * a newer version and hands it a record of the failure; the page can be used before either answer
 * arrives. The export waits for that record to settle. Update and export report their own failure
 * through one shared message.
 */
import { createMemo, createSignal, onMount, Show } from "solid-js";
import { isSetAddress, supportUrls } from "../../../bridge/addresses";
import type { UpdateCheckResult } from "../../../bridge/shell";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { Button } from "../../kit/button/button";
import { Logo } from "../../kit/marks/marks";
import { TextField } from "../../kit/text-field/text-field";
import { windowRoutes } from "../../state/sessions/remembered-routes";
import { errorDescriptionKey, formatError } from "./format-error";
import "./error-page.css";

/** What is left when a screen failed: the reason, and the ways out. */
export function ErrorPage(props: { error: unknown }) {
  const platform = usePlatform();
  const { t } = useLanguage();
  const [actionError, setActionError] = createSignal<string>();
  // The record and the text field both read this, so what is stored matches what was on the screen
  // at mount.
  const details = createMemo(() => formatError(props.error, t));
  /** The next version may mend what keeps this one from showing anything else. */
  const [update, setUpdate] = createSignal<UpdateCheckResult>();
  // Set on mount and awaited by exportLogs. Its rejection is swallowed, so a failed record can't
  // block the export.
  let recorded: Promise<void> | undefined;

  onMount(() => {
    // What failed may be the conversation: the window isn't to come back to it by itself.
    windowRoutes.forget();
    const { version, platform: kind, os } = platform;
    const record = { error: details(), url: location.href, version, platform: kind, os };
    // A failed check leaves the signal unset, and the update button then stays hidden.
    void platform.checkUpdate().then(setUpdate, () => {});
    recorded = platform.recordFatalRendererError(record).catch(() => {});
  });

  // Success clears an earlier message and failure replaces it, so only the outcome of the latest
  // finished action shows. Both outcomes are handled here, which is why callers can drop the
  // promise.
  const act = (work: Promise<unknown>) =>
    work.then(
      () => setActionError(undefined),
      (error: unknown) => setActionError(formatError(error, t)),
    );
  async function exportLogs() {
    // Without this wait the export could start while the failure is still being recorded.
    await recorded;
    await act(platform.exportDebugLogs());
  }

  return (
    <main data-component="error-page">
      <Logo class="error-page-logo" />
      <header>
        <h1>{t("error.page.title")}</h1>
        <p>{t(errorDescriptionKey(props.error))}</p>
      </header>
      <TextField
        label={t("error.page.details.label")}
        hideLabel
        value={details()}
        readOnly
        multiline
        copyable
        class="error-page-details"
      />
      <div data-slot="actions">
        <Show when={update()?.version}>
          {(version) => (
            <Button size="large" onClick={() => void act(platform.update())}>
              {t("error.page.action.updateTo", { version: version() })}
            </Button>
          )}
        </Show>
        <Button size="large" onClick={() => void platform.restart()}>
          {t("error.page.action.restart")}
        </Button>
        <Button size="large" variant="ghost" onClick={() => void exportLogs()}>
          {t("error.page.action.exportLogs")}
        </Button>
      </div>
      <Show when={actionError()}>
        {(text) => (
          <p data-slot="action-error" role="alert">
            {text()}
          </p>
        )}
      </Show>
      <Show when={isSetAddress(supportUrls.community)}>
        <footer>
          {t("error.page.report.prefix")}
          <Button
            size="small"
            variant="ghost"
            icon="help"
            onClick={() => platform.openLink(supportUrls.community)}
          >
            Support
          </Button>
        </footer>
      </Show>
      <Show when={platform.version}>
        <small>{t("error.page.version", { version: platform.version })}</small>
      </Show>
    </main>
  );
}
