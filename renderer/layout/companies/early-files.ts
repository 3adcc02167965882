/*
 * Publishes the active company as the target for dropped files, and keeps a loading toast up for
 * as long as files wait.
 */
import { createEffect, createMemo, onCleanup } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { showToast, toaster } from "../../kit/toast/toast";
import { areFilesWaiting, setOpenCompany } from "../../state/prompt/early-files";
import type { CompanyScope } from "./company-scope";

/** Leads dropped files to the company that the window is going to, and tells their owner that they wait. */
export function leadEarlyFiles(scope: Pick<CompanyScope, "active" | "switching">) {
  const { t } = useLanguage();
  // During a switch the target is undefined, so files aren't led to the company that is being
  // left.
  createEffect(() => setOpenCompany((!scope.switching() && scope.active()) || undefined));
  const reason = createMemo(() => {
    if (!areFilesWaiting()) return undefined;
    const isWithoutCompany = scope.active() === null && !scope.switching();
    return t(`prompt.toast.waiting.${isWithoutCompany ? "noCompany" : "description"}`);
  });
  createEffect(() => {
    const description = reason();
    if (!description) return;
    const notice = showToast({
      variant: "loading",
      persistent: true,
      title: t("prompt.toast.attaching"),
      description,
    });
    // Runs before the effect runs again and at disposal: a changed reason replaces the notice, and
    // the end of the wait removes it.
    onCleanup(() => toaster.dismiss(notice));
  });
}
