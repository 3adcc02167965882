/*
 * Chooses the provider dialog for a view and shows it, loading its code only when it is first
 * rendered.
 */
import { lazy } from "solid-js";
import type { useDialog } from "../../kit/dialog/stack";
import type { ProviderView } from "./view";

const SelectProvider = lazy(() => import("./select-provider"));
const ConnectProvider = lazy(() => import("./connect/connect-provider"));
const CustomProvider = lazy(() => import("./custom/custom-provider"));

/** Shows one of the provider dialogs in place of whatever dialog is open. */
export function openProviderDialog(
  dialog: Pick<ReturnType<typeof useDialog>, "show">,
  view: ProviderView = { kind: "select" },
): void {
  // Handed to each dialog, so that one leads to another through the same dialog stack without
  // importing it.
  const open = (next: ProviderView) => openProviderDialog(dialog, next);
  // The kinds are those of ProviderView; a new one needs its own case here.
  dialog.show(() => {
    switch (view.kind) {
      case "select":
        return <SelectProvider open={open} />;
      case "connect":
        return <ConnectProvider open={open} provider={view.provider} />;
      case "custom":
        return <CustomProvider open={open} back={view.back} />;
    }
  });
}
