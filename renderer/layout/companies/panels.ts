import { createEffect, on } from "solid-js";
import { useLayout } from "../../state/layout/context";
import type { CompanyScope } from "./company-scope";

const COMPANY_SIDEBAR_WIDTH = 270;

/** Another company begins with the panels in their usual places. */
export function resetPanelsOnSwitch({ active, resolved }: CompanyScope) {
  const layout = useLayout();
  createEffect(
    on([resolved, active], ([isResolved, siren], previous) => {
      if (!isResolved) return;
      if (siren === null) layout.fileTree.close();
      // A window that starts keeps the widths that it was left with.
      if (!siren || !previous?.[0] || siren === previous[1]) return;
      layout.sidebar.resize(COMPANY_SIDEBAR_WIDTH);
      const free = (window.innerWidth - COMPANY_SIDEBAR_WIDTH) / 2;
      layout.session.resize(Math.round(Math.max(0, free)));
      layout.fileTree.open();
      layout.sidebar.open();
    }),
  );
}
