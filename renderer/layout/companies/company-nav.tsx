/*
 * Draws the menu in the titlebar that names the current company and switches to another. The
 * shell's scope and company list decide what it shows: `current` finds the company, from which the
 * label and the check mark follow, and a choice goes back to the scope. With fewer than two
 * companies there is nothing to switch to, so nothing is drawn. The menu sits in another titlebar
 * place while the sidebar is open.
 */
import { createSignal, For, Show } from "solid-js";
import { InTitlebar } from "../../chrome/titlebar/places";
import { CompanyNumber } from "../../forms/company-search/company-number";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { DropdownMenu } from "../../kit/menu/menus";
import { getSirenFromWorktree } from "../../state/layout/company-folder";
import { useLayout } from "../../state/layout/context";
import { useShell } from "../shell";
import { companyLabel } from "./company-list";
import "./company-nav.css";

/** Which company the window works on, and the way to the others. */
export function TolvoCompanyNav() {
  const layout = useLayout();
  const { companies, scope, place } = useShell();
  const [open, setOpen] = createSignal(false);

  // The result is an object out of the list itself, which lets the rows find the current one by
  // `===`. A siren that is not in the list gives undefined, and no row is marked.
  const current = () => {
    // Null means that no company is active, and must not fall through to the folder below.
    if (!scope.resolved() || scope.active() === null) return undefined;
    // Null is ruled out above, so the folder of the current project decides only while the active
    // company is undefined. Without a project, an empty path is looked up.
    const siren = scope.active() ?? getSirenFromWorktree(place.currentProject()?.worktree ?? "");
    return companies.list().find((company) => company.siren === siren);
  };
  const label = () => {
    // Read once, so that the test and the name concern the same company. Without one the button
    // shows a general word.
    const company = current();
    return company ? companyLabel(company) : "Société";
  };

  function choose(siren: string) {
    // Closes the menu at once instead of keeping it open until the switch, which is not awaited,
    // has finished.
    setOpen(false);
    void scope.switchToCompany(siren);
  }

  return (
    <Show when={companies.list().length > 1}>
      <InTitlebar place={layout.sidebar.opened() ? "mainLeft" : "left"}>
        <DropdownMenu open={open()} onOpenChange={setOpen} placement="bottom-start" gutter={4}>
          <DropdownMenu.Trigger
            as={TolvoButton}
            class="tolvo-session-header-control company-nav"
            variant="ghost"
            size="small"
            aria-label="Changer de société"
            title={label()}
            disabled={scope.isLoading()}
          >
            <span class="company-nav-name">{label()}</span>
            <OutlineIcon name="chevron-down" size={14} />
          </DropdownMenu.Trigger>
          <DropdownMenu.Portal>
            <DropdownMenu.Content class="tolvo-session-header-menu company-nav-menu">
              <For each={companies.list()}>
                {(company) => (
                  <DropdownMenu.Item
                    class="tolvo-session-header-menu-row"
                    title={companyLabel(company)}
                    data-active={company === current() ? "true" : undefined}
                    onSelect={() => choose(company.siren)}
                  >
                    <span class="company-nav-name">{companyLabel(company)}</span>
                    <CompanyNumber
                      number={company.siren}
                      class="tolvo-canon-menu-end company-nav-siren"
                    />
                    <span class="tolvo-canon-menu-check">
                      <Show when={company === current()}>
                        <OutlineIcon name="check" />
                      </Show>
                    </span>
                  </DropdownMenu.Item>
                )}
              </For>
            </DropdownMenu.Content>
          </DropdownMenu.Portal>
        </DropdownMenu>
      </InTitlebar>
    </Show>
  );
}
