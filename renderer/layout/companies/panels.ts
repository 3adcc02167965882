import { createEffect, on } from "solid-js";
import { useLayout } from "../../state/layout/context";
import type { PageStore } from "../navigation/page-store";
import type { CompanyScope } from "./company-scope";

const COMPANY_SIDEBAR_WIDTH = 270;

/** Another company begins with the panels in their usual places, and so does the first of all. */
export function placePanels({ active, resolved }: CompanyScope, { isNew }: PageStore) {
  const layout = useLayout();

  function place() {
    layout.sidebar.resize(COMPANY_SIDEBAR_WIDTH);
    layout.session.resize(undefined);
    layout.fileTree.open();
    layout.sidebar.open();
  }

  createEffect(
    on([resolved, active], ([isResolved, siren], previous) => {
      if (!isResolved) return;
      if (siren === null) layout.fileTree.close();
      if (!siren || siren === previous?.[1]) return;
      if (previous?.[0]) place();
      // A window that starts keeps the widths that it was left with.
      else void isNew.then((isFirst) => isFirst && place());
    }),
  );
}
