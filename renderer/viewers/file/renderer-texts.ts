import { i18n } from "@pierre/diffs";
import type { UiI18n } from "../../i18n/ui";

let current: string | undefined;

/** What the renderer writes between the lines. Other texts draw all open views anew. */
export function setRendererTexts({ locale, t }: UiI18n) {
  const texts = {
    locale: locale(),
    messages: {
      unmodifiedLines: t("ui.code.unchangedLines"),
      unknownUnmodifiedLines: t("ui.code.unknownLines"),
      expandAll: t("ui.code.expandAll"),
      expandLine: t("ui.code.expandLine"),
      noNewlineAtEndOfFile: t("ui.code.noNewline"),
    },
  };
  const next = JSON.stringify(texts);
  if (next !== current) i18n.set(texts);
  current = next;
}
