/*
 * Lays the filtered actions out in sections: what to do now, what concerns the company, the
 * remaining work, and what to watch. One call to planSections makes the split, and the sections
 * are drawn from its result with the same desk. The company page folds the remaining work by
 * period, where ActionsByDeadline may divide it further; a period page shows it as one list. The
 * place objects tell the lists which details to hide because a heading or the page already gives
 * them.
 */
import { Key } from "@solid-primitives/keyed";
import { createMemo, type ParentProps, Show } from "solid-js";
import type { PlanProjection } from "../../platform/accounting/records/plan-projection";
import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import { useDatabase } from "../data/context";
import type { WorkContextOption } from "../data/work-context/options";
import { buildWorkflowActionDeadlineGroups } from "../data/workflow/deadlines";
import { TolvoWorkflowActionList } from "./action-list";
import { ActionRow } from "./action-row";
import { isApproval } from "./approval";
import { Fold } from "./fold";
import { LaneBadge } from "./lane-badge";
import { compareNullableDate, sortByChain } from "./orders";
import { PeriodWays } from "./period-ways";
import type { PlanDesk } from "./plan-desk";
import { groupNextEntries, planSections } from "./sections";
import { WayButton } from "./way-button";
import { type Way, wayOfAll } from "./ways";

interface WorkflowSectionsProps {
  /**
   * These have already passed the chosen filter, so the sections and their counts follow it.
   */
  readonly actions: readonly WorkflowAction[];
  readonly projection: PlanProjection | null;
  readonly desk: PlanDesk;
  /**
   * Decide by this flag and not by whether period is set: a period page can have an undefined
   * period when its option isn't found.
   */
  readonly isPeriod: boolean;
  readonly period: WorkContextOption | undefined;
}

/**
 * Takes the place of a missing projection, so planSections can count on both arrays being there.
 */
const nothingAhead = { next: [], lanes: [] };

/** What to do now, for the company, period by period, and what to keep in view. */
export function WorkflowSections(props: WorkflowSectionsProps) {
  const sections = createMemo(() =>
    planSections(props.actions, props.projection ?? nothingAhead, props.desk.periods()),
  );
  // The first entry speaks for the whole "Maintenant" section: its deadline becomes the note and
  // is passed to every group's list. If it is overdue, the note is left out and the lists get
  // null, so each row can give its own day. Without a first entry the section isn't drawn.
  const first = () => sections().now[0]?.entry;
  // On a period page each row would repeat the same period, so it is hidden there and shown on the
  // company page.
  const place = () => ({ hidePeriod: props.isPeriod });
  // The lanes are flattened before sorting, so the chain order runs across them. Lanes of 3 and 2
  // actions give a count of 5. The company page uses this only for the count and the shared
  // approval, and draws the lanes themselves.
  const rest = () => sortByChain(sections().lanes.flatMap(({ actions }) => actions));
  const database = useDatabase();
  /** Each period has its own approval, folded away: the filing of late returns leaves one in every month. */
  const approval = () => {
    // Only the remaining work is searched, so an approval already under "Maintenant" isn't counted
    // here. A period page gets an empty list and therefore no shared button.
    const waiting = props.isPeriod ? [] : rest().filter(isApproval);
    // A shared button needs at least two approvals. With one waiting in P1 and one in P2 there is
    // a single button for both; with P1 alone there is none, and its own row is the way to
    // approve.
    return waiting.length > 1 ? wayOfAll(waiting, database, props.desk.approval) : undefined;
  };
  // The fold ids start with "lane:" or "watch:", so a period and a watched subject with equal ids
  // stay apart. Watched rows take their summary as title, since the fold's label already names the
  // subject. The ways to other periods appear only on a period page with nothing to do now; the
  // other sections may still be there above them.
  return (
    <>
      <Show when={first()}>
        {(entry) => (
          <Section
            title="Maintenant"
            // What is late says so itself, each with its own day.
            note={
              !entry().overdue && entry().deadline_label
                ? `échéance ${entry().deadline_label}`
                : undefined
            }
          >
            <Key each={groupNextEntries(sections().now)} by="id">
              {(group) => (
                <div class="plan-now">
                  <TolvoWorkflowActionList
                    actions={group().actions}
                    desk={props.desk}
                    place={{
                      name: "now",
                      ...place(),
                      isNow: true,
                      hideDeadline: true,
                      deadline: entry().overdue ? null : entry().deadline,
                    }}
                    acrossPeriods
                  />
                  <Show when={group().unlocks.length > 0}>
                    <small class="plan-unlocks">
                      ⤷ débloque {group().unlocks.slice(0, 2).join(", ")}
                    </small>
                  </Show>
                </div>
              )}
            </Key>
          </Section>
        )}
      </Show>
      <Show when={sections().company.length > 0}>
        <Section title="Société" count={sections().company.length}>
          <TolvoWorkflowActionList
            actions={sections().company}
            desk={props.desk}
            place={{ name: "company", hidePeriod: true, hideDeadline: true }}
            acrossPeriods
          />
        </Section>
      </Show>
      <Show when={rest().length > 0}>
        <Section
          title={props.isPeriod ? "Suite de la chaîne" : "Par période"}
          count={rest().length}
          way={approval()}
        >
          <Show
            when={!props.isPeriod}
            fallback={
              <TolvoWorkflowActionList
                actions={rest()}
                desk={props.desk}
                place={{ name: "rest", hidePeriod: true, hideDeadline: true }}
                acrossPeriods
              />
            }
          >
            <Key each={sections().lanes} by={({ lane }) => lane.period_id}>
              {(item) => (
                <Fold
                  id={`lane:${item().lane.period_id}`}
                  label={item().lane.label}
                  count={item().actions.length}
                  badge={<LaneBadge lane={item().lane} />}
                >
                  <ActionsByDeadline
                    name={item().lane.period_id}
                    told={item().lane.deadline}
                    actions={item().actions}
                    desk={props.desk}
                  />
                </Fold>
              )}
            </Key>
          </Show>
        </Section>
      </Show>
      <Show when={sections().watch.length > 0}>
        <Section
          title="À surveiller"
          count={sections().watch.flatMap(({ actions }) => actions).length}
        >
          <Key each={sections().watch} by="id">
            {(subject) => (
              <Fold
                id={`watch:${subject().id}`}
                label={subject().label}
                count={subject().actions.length}
              >
                <ul class="plan-list">
                  <Key each={subject().actions} by="id">
                    {(action) => (
                      <ActionRow
                        action={action()}
                        desk={props.desk}
                        place={{ name: "watch", ...place(), hideDeadline: true }}
                        title={action().summary}
                      />
                    )}
                  </Key>
                </ul>
              </Fold>
            )}
          </Key>
        </Section>
      </Show>
      {/* What comes next stands in another period. */}
      <Show when={props.isPeriod && !first()}>
        <div class="plan-section plan-row-ways">
          <PeriodWays period={props.period} />
        </div>
      </Show>
    </>
  );
}

interface SectionProps extends ParentProps {
  readonly title: string;
  readonly note?: string | undefined;
  /**
   * Shown only above 1: a section with a single action has no number, just like one given no
   * count.
   */
  readonly count?: number;
  /** One click for what its parts have in common. */
  readonly way?: Way | undefined;
}

/**
 * An empty note is treated like a missing one, because Show tests for truthiness. The children
 * come last, under the heading and its button.
 */
function Section(props: SectionProps) {
  return (
    <section class="plan-section">
      <h3>
        {props.title}
        <Show when={props.note}>{(note) => <small class="plan-count">{note()}</small>}</Show>
        <Show when={(props.count ?? 0) > 1}>
          <small class="plan-count">{props.count}</small>
        </Show>
        <Show when={props.way}>{(way) => <WayButton way={way()} />}</Show>
      </h3>
      {props.children}
    </section>
  );
}

/** Under a heading for each deadline, unless all have the one that was told. */
function ActionsByDeadline(props: {
  /**
   * Starts the place name of every list in the lane, which keeps the lists of different periods
   * apart.
   */
  readonly name: string;
  /**
   * Null when the lane has no deadline; a single dated group is then enough to bring in the
   * headings.
   */
  readonly told: string | null;
  readonly actions: readonly WorkflowAction[];
  readonly desk: PlanDesk;
}) {
  // Sorted by due date, with a comparison that accepts null because a group may have no date.
  const groups = createMemo(() =>
    buildWorkflowActionDeadlineGroups(props.actions, props.desk.periods()).sort((one, other) =>
      compareNullableDate(one.dueDate, other.dueDate),
    ),
  );
  // Undated groups never cause a split. If the lane's deadline is day A, groups for A and for no
  // date stay in one list, while groups for A and B get headings. The dates are compared as plain
  // strings, so both sides must be written in the same format.
  const isSplit = () => groups().some(({ dueDate }) => dueDate && dueDate !== props.told);
  // The key sets the lists of one lane apart: for P1 the undivided list is named "P1 " and a
  // group's list "P1 " followed by its key.
  const place = (key = "") => ({
    name: `${props.name} ${key}`,
    hidePeriod: true,
    hideDeadline: true,
  });
  // The undivided list uses the actions as they were passed in and so keeps their order, not that
  // of the groups. When divided, a group without a label loses only its heading; its actions are
  // still listed.
  return (
    <Show
      when={isSplit()}
      fallback={
        <TolvoWorkflowActionList
          actions={props.actions}
          desk={props.desk}
          place={place()}
          acrossPeriods
        />
      }
    >
      <Key each={groups()} by="key">
        {(group) => (
          <>
            <Show when={group().label}>{(label) => <h4>{label()}</h4>}</Show>
            <TolvoWorkflowActionList
              actions={group().actions}
              desk={props.desk}
              place={place(group().key)}
              acrossPeriods
            />
          </>
        )}
      </Key>
    </Show>
  );
}
