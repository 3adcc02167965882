import { useBeforeLeave } from "@solidjs/router";
import { decode64 } from "../../foundation/base64";
import { getSirenFromWorktree } from "../../state/layout/company-folder";
import type { CompanyList } from "./company-list";
import type { CompanyScope } from "./company-scope";

/** A notice, a link or the way back can lead to another company: its database comes first. */
export function openCompanyOfAddress(companies: CompanyList, scope: CompanyScope) {
  useBeforeLeave((leaving) => {
    const [, segment] = String(leaving.to).split("/");
    const siren = getSirenFromWorktree(decode64(segment) ?? "");
    const isOther = companies.list().some((company) => company.siren === siren);
    if (!siren || !isOther || scope.isLoading() || siren === scope.active()) return;
    leaving.preventDefault();
    void scope.switchToCompany(siren, () => leaving.retry(true));
  });
}
