import { For, Show } from "solid-js";
import { type Fields, isRecord } from "../../foundation/values";
import { useI18n } from "../../i18n/ui";
import { textIn } from "./tool-info";

const ERROR = 1;
const MAX_SHOWN = 3;

/** The first errors that the language's own tools found in a file after it was changed. */
export function getDiagnostics(diagnosticsByFile: unknown, path: string | undefined): Fields[] {
  const found = isRecord(diagnosticsByFile) && path ? diagnosticsByFile[path] : undefined;
  if (!Array.isArray(found)) return [];
  return found
    .filter(isRecord)
    .filter(({ severity }) => severity === ERROR)
    .slice(0, MAX_SHOWN);
}

/** Lines and characters are counted from nought there, and from one by people. */
function placeOf({ range }: Fields): string {
  const start = isRecord(range) && isRecord(range.start) ? range.start : {};
  return `[${Number(start.line ?? 0) + 1}:${Number(start.character ?? 0) + 1}]`;
}

export function DiagnosticsDisplay(props: { diagnostics: readonly Fields[] }) {
  const i18n = useI18n();
  return (
    <Show when={props.diagnostics.length > 0}>
      <ul data-component="diagnostics">
        <For each={props.diagnostics}>
          {(diagnostic) => (
            <li>
              <span data-slot="diagnostic-label">{i18n.t("ui.messagePart.diagnostic.error")}</span>{" "}
              <span data-slot="diagnostic-location">{placeOf(diagnostic)}</span>{" "}
              <span data-slot="diagnostic-message">{textIn(diagnostic, "message")}</span>
            </li>
          )}
        </For>
      </ul>
    </Show>
  );
}
