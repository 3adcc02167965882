/*
 * Compares each new company list with the one before and, when the active company has dropped out,
 * closes the dialogs and switches to the first company left, or to none.
 */
import { createEffect, on } from "solid-js";
import { useDialog } from "../../kit/dialog/stack";
import type { CompanyList } from "./company-list";
import type { CompanyScope } from "./company-scope";

/** A window whose company was deleted goes on with another one. */
export function leaveDeletedCompany(companies: CompanyList, scope: CompanyScope) {
  const dialog = useDialog();
  createEffect(
    on(companies.list, (list, before = []) => {
      const isOwn = ({ siren }: { readonly siren: string }) => siren === scope.active();
      // The first run has an empty former list, so it does nothing.
      if (!before.some(isOwn) || list.some(isOwn)) return;
      dialog.closeAll();
      const [next] = list;
      if (next) void scope.switchToCompany(next.siren);
      else scope.leave();
    }),
  );
}
