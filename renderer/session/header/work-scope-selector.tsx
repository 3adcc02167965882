/*
 * Offers the whole company or one period as the session's scope, in a menu sorted into sections.
 * Opening the menu loads the options, closed periods included, and only then are the sections
 * worked out. A choice is handed to the desk's scope, and the label and the checked row are read
 * back from there, so no selection is kept here. Closed periods go into a submenu by year, and the
 * other rows may carry a badge for a deadline or for readiness. A child session sees a locked
 * button instead.
 */
import { createMemo, createSignal, For, type JSX, Show } from "solid-js";
import { useDatabase } from "../../data/context";
import type { WorkContextOption } from "../../data/work-context/options";
import {
  getWorkScopeDeadlineBadge,
  isWorkScopePeriodFinished,
  partitionWorkScopeSections,
} from "../../data/work-context/scope-sections";
import { groupBy } from "../../foundation/values";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { DropdownMenu } from "../../kit/menu/menus";
import { useSessionDesk } from "../desk";

/**
 * Stands for "no period" in the radio group, whose values are strings. It shares that space with
 * the period ids, so none of them may be equal to it.
 */
const GLOBAL = "global";

/** Closed periods by the year of their end, the latest first. */
const groupByEndYear = (items: readonly WorkContextOption[]) =>
  [...groupBy(items, ({ endDate }) => endDate?.slice(0, 4) ?? "")].sort(([a], [b]) =>
    b.localeCompare(a),
  );

/** An exercise that is over and can't be closed yet. */
const isLate = ({ closable, endDate }: WorkContextOption) =>
  !closable && isWorkScopePeriodFinished(endDate);

/** Chooses what the session works on: the whole company, or one of its periods. */
export function TolvoWorkScopeSelector() {
  const database = useDatabase();
  const { scope, shown } = useSessionDesk();
  const [isOpen, setOpen] = createSignal(false);

  // A period without a label is shown by its id, so the button is never blank for want of one.
  const label = () => {
    const context = scope.context();
    return context.kind === "period" ? (context.label ?? context.periodId) : "Global";
  };
  // Empty while the menu is shut, which spares the partition whenever the options change unseen.
  const sections = createMemo(() =>
    isOpen() ? partitionWorkScopeSections(database.workContextOptions()) : [],
  );
  // Taken out of the sections because it gets its own submenu; the main list skips the same id, so
  // these periods appear once.
  const closed = () => sections().find(({ id }) => id === "closed")?.items ?? [];

  // Asks for the closed periods at each opening and doesn't wait for them: the menu opens with
  // what is there and fills up as the options arrive.
  function changeOpen(open: boolean) {
    setOpen(open);
    if (open) void database.loadWorkContextOptions({ includeClosed: true });
  }
  // Turns the row's value back into a scope: "global" becomes the company, anything else is taken
  // as a period id.
  const choose = (value: string) =>
    void scope.switchTo(
      value === GLOBAL ? { kind: "global" } : { kind: "period", periodId: value },
    );

  // Shared by the locked button and the menu's trigger, so both show the same text.
  const Label = () => <span data-slot="work-scope-label">{label()}</span>;

  // In a child session the scope can't be changed here, so the menu isn't built at all. In the
  // main list, rows under "declare" are always marked as due, those under "exercise" only once the
  // period is over and can't be closed yet.
  return (
    <Show
      when={!shown.isChild()}
      fallback={
        <TolvoButton
          size="small"
          disabled
          aria-label="Périmètre de travail verrouillé par la session maître"
        >
          <Label />
        </TolvoButton>
      }
    >
      <DropdownMenu open={isOpen()} onOpenChange={changeOpen} placement="bottom-end" gutter={4}>
        <DropdownMenu.Trigger
          as={TolvoButton}
          size="small"
          aria-label={`Périmètre de travail : ${label()}`}
        >
          <Label />
          <OutlineIcon name="chevron-down" size={14} />
        </DropdownMenu.Trigger>
        <DropdownMenu.Portal>
          <DropdownMenu.Content data-slot="work-scope-menu">
            <DropdownMenu.RadioGroup value={scope.selectedPeriodId() ?? GLOBAL} onChange={choose}>
              <Row value={GLOBAL} label="Global" />
              <For each={sections().filter(({ id }) => id !== "closed")}>
                {({ id, title, items }) => (
                  <>
                    <DropdownMenu.Separator />
                    <DropdownMenu.Group>
                      <DropdownMenu.GroupLabel>{title}</DropdownMenu.GroupLabel>
                      <For each={items}>
                        {(period) => (
                          <PeriodRow
                            period={period}
                            isDue={id === "declare" || (id === "exercise" && isLate(period))}
                          />
                        )}
                      </For>
                    </DropdownMenu.Group>
                  </>
                )}
              </For>
              <Show when={closed().length > 0}>
                <DropdownMenu.Separator />
                <ClosedPeriods periods={closed()} />
              </Show>
            </DropdownMenu.RadioGroup>
          </DropdownMenu.Content>
        </DropdownMenu.Portal>
      </DropdownMenu>
    </Show>
  );
}

/**
 * Shows how many there are before it is opened, then groups them by the first four characters of
 * the end date: "2024-12-31" goes under 2024, above 2023. The separator is skipped before the
 * first group. Rows get no isDue here, so a deadline badge can't appear on them.
 */
function ClosedPeriods(props: { periods: readonly WorkContextOption[] }) {
  return (
    <DropdownMenu.Sub>
      <DropdownMenu.SubTrigger>
        Clôturés
        <span class="tolvo-canon-menu-end">
          {props.periods.length}
          <OutlineIcon name="chevron-right" size={14} />
        </span>
      </DropdownMenu.SubTrigger>
      <DropdownMenu.Portal>
        <DropdownMenu.SubContent data-slot="work-scope-menu">
          <For each={groupByEndYear(props.periods)}>
            {([year, periods], index) => (
              <>
                <Show when={index() > 0}>
                  <DropdownMenu.Separator />
                </Show>
                <DropdownMenu.Group>
                  <DropdownMenu.GroupLabel>{year}</DropdownMenu.GroupLabel>
                  <For each={periods}>{(period) => <PeriodRow period={period} />}</For>
                </DropdownMenu.Group>
              </>
            )}
          </For>
        </DropdownMenu.SubContent>
      </DropdownMenu.Portal>
    </DropdownMenu.Sub>
  );
}

/**
 * One row for open and closed periods alike; leaving isDue out means no deadline is looked at.
 */
function PeriodRow(props: { period: WorkContextOption; isDue?: boolean }) {
  const badge = () => {
    const { dueDate, periodType, closable } = props.period;
    // The deadline comes first, so a row that is due shows it even if the period could be closed.
    if (props.isDue) return getWorkScopeDeadlineBadge(dueDate);
    // "prêt" is kept for exercises that can be closed; another type of period gets no badge even
    // when closable.
    const isReady = periodType === "EXERCICE" && closable;
    return isReady ? ({ text: "prêt", variant: "success" } as const) : null;
  };
  // The badge sits inside Show, so a null one leaves no empty space holder in the row.
  return (
    <Row value={props.period.periodId} label={props.period.label}>
      <Show when={badge()}>
        {(told) => (
          <span class="tolvo-canon-menu-end">
            <span class="tolvo-canon-badge" data-tone={told().variant}>
              {told().text}
            </span>
          </span>
        )}
      </Show>
    </Row>
  );
}

/**
 * The value has to equal the radio group's value for the check mark to appear, which is why the
 * company row uses the same constant as the group's fallback. Children such as a badge stand
 * between the label and the mark.
 */
function Row(props: { value: string; label: string; children?: JSX.Element }) {
  return (
    <DropdownMenu.RadioItem value={props.value} closeOnSelect>
      <DropdownMenu.ItemLabel>{props.label}</DropdownMenu.ItemLabel>
      {props.children}
      <DropdownMenu.ItemIndicator>
        <OutlineIcon name="check" size={14} />
      </DropdownMenu.ItemIndicator>
    </DropdownMenu.RadioItem>
  );
}
