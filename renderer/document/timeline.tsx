/*
 * Draws the steps of a piece as groups of rows that open and close, and moves on as questions come
 * and go. The desk holds the state: which rows exist, which are open, which is focused. The
 * timeline derives states, summaries and hints from it and hands clicks and answered questions
 * back. Lists are keyed by id and each row looks up its current data again, so a new reading of
 * the piece updates rows in place. Each row also watches the tone of its leaf, which is set while
 * a question is open there, to show the row or go on from it.
 */
import {
  createEffect,
  createMemo,
  createUniqueId,
  For,
  type JSX,
  on,
  onCleanup,
  Show,
  Suspense,
  untrack,
} from "solid-js";
import { todayIso } from "../../platform/accounting/records/days";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { reveal } from "../kit/reveal";
import type { PieceDesk } from "./piece-desk";
import { groupState, type LeafState, leafState, stateText, stateTone } from "./rules/leaf-state";
import type { LeafId, NavigationGroup, NavigationLeaf } from "./rules/navigation";
import { leafSummary } from "./rules/summaries";

/**
 * `satisfies` demands an icon for each `LeafId`, so a new leaf without one fails to compile, while
 * `as const` keeps the names exact enough for `OutlineIcon`.
 */
const icons = {
  "annotation-document": "pencil-line",
  "annotation-operations": "list",
  "annotation-banque": "landmark",
  "annotation-tiers": "users",
  "annotation-engagements": "handshake",
  "qualification-deductibilite": "badge-percent",
  "qualification-immobilisation": "package",
  "reconciliation-overview": "arrow-left-right",
  "comptabilisation-entries": "book-open",
  "ecritures-liees-list": "link",
} as const satisfies Readonly<Record<LeafId, string>>;

/**
 * Several states share a picture and differ by the tone around it: `critical`, `warning` and
 * `locked` are all a lock.
 */
const dots = {
  done: "check",
  partial: "circle",
  critical: "lock",
  warning: "lock",
  info: "circle",
  locked: "lock",
  skipped: "chevrons-down",
  rejected: "circle-x",
  pending: "circle",
  na: "circle",
} as const satisfies Readonly<Record<LeafState, string>>;

/** The steps of a piece from top to bottom: how far each is, what stands in it, and its forms. */
export function DocumentTimeline(props: {
  readonly desk: PieceDesk;
  readonly renderBody: (leaf: LeafId) => JSX.Element;
}) {
  // Leaves that don't apply are dropped, and a group goes with its last leaf. Three leaves of
  // which one is "na" leave a group of two; three that are all "na" leave no heading either.
  const groups = createMemo(() =>
    props.desk.navigation().flatMap((group) => {
      const children = group.children.filter((leaf) => leafState(leaf) !== "na");
      return children.length > 0 ? [{ group, children }] : [];
    }),
  );
  /** What has to be done first, said where a step can't begin. */
  const prerequisite = (id: string) => {
    // Looks back for the nearest unfinished group, not the first one: with A partial, B partial
    // and C locked, C names B. An unknown id gives -1, which is raised to 0 so that nothing is
    // searched; `slice(0, -1)` would search all groups but the last.
    const position = groups().findIndex(({ group }) => group.id === id);
    const before = groups()
      .slice(0, Math.max(position, 0))
      .findLast(({ group }) => groupState(group) !== "done");
    return before && `Compléter ${before.group.label} avant`;
  };
  // By name: a row that changes stays in its place, with all that is being typed in it.
  return (
    <div class="piece-timeline">
      <For each={groups().map(({ group }) => group.id)}>
        {(groupId) => {
          // Looked up again at each change, since the list passes on just the id. It is undefined
          // once the group has gone, which the `Show` and the `?.` below allow for.
          const known = () => groups().find(({ group }) => group.id === groupId);
          // The hint is for locked steps alone; a step that is merely unfinished can be begun.
          const wait = (state: LeafState) =>
            state === "locked" ? prerequisite(groupId) : undefined;
          return (
            <section>
              <Show when={known()?.group}>
                {(group) => <GroupHead group={group()} prerequisite={wait(groupState(group()))} />}
              </Show>
              <For each={known()?.children.map(({ id }) => id)}>
                {(id) => (
                  <Show when={known()?.children.find((leaf) => leaf.id === id)}>
                    {(leaf) => (
                      <LeafRow {...props} leaf={leaf()} prerequisite={wait(leafState(leaf()))} />
                    )}
                  </Show>
                )}
              </For>
            </section>
          );
        }}
      </For>
    </div>
  );
}

const Dot = (props: { readonly state: LeafState }) => (
  <span class="piece-dot" data-tone={stateTone(props.state)}>
    <OutlineIcon name={dots[props.state]} size={16} />
  </span>
);

function GroupHead(props: {
  readonly group: NavigationGroup;
  readonly prerequisite: string | undefined;
}) {
  const state = () => groupState(props.group);
  return (
    <header class="piece-group" data-state={state()}>
      <Dot state={state()} />
      <h3>{props.group.label}</h3>
      <Show when={props.prerequisite}>{(text) => <small>{text()}</small>}</Show>
      <Show when={stateText[state()]}>
        {(text) => (
          <span class="tolvo-canon-badge" data-plain="true" data-tone={stateTone(state())}>
            {text()}
          </span>
        )}
      </Show>
    </header>
  );
}

function LeafRow(props: {
  readonly desk: PieceDesk;
  readonly leaf: NavigationLeaf;
  readonly prerequisite: string | undefined;
  readonly renderBody: (leaf: LeafId) => JSX.Element;
}) {
  // Ties the button to the body it opens, for `aria-controls`. It is made per row, as ids have to
  // be unique in the page.
  const bodyId = createUniqueId();
  // A row stays that of its step: read once, what is typed below it outlives each reading of the piece.
  const id = untrack(() => props.leaf.id);
  const state = () => leafState(props.leaf);
  // Kept by the desk and not by the row, so that rows can also be opened from elsewhere and stay
  // open when this one is mounted again.
  const isOpen = () => props.desk.opened().has(id);
  // Gives at least one line, even before the piece has been read: the summary, else the step to
  // finish first, else the text for nothing filled in. The label of the button relies on that.
  const lines = () => {
    const detail = props.desk.detail();
    const known = detail ? leafSummary(detail, props.desk.blockings(), id, todayIso()) : [];
    return known.length > 0 ? known : [props.prerequisite ?? "Aucune information renseignée"];
  };
  // The dot still tells the state where the badge is left out.
  const badge = () => {
    if (id === "reconciliation-overview" || state() === "partial") return undefined;
    return stateText[state()];
  };
  // A plain variable that keeps the last tone seen while the row lived: when the cleanup runs, the
  // leaf may already be gone from the props and can't be asked any more.
  let isAsked = false;
  createEffect(() => {
    isAsked = props.leaf.tone !== undefined;
  });
  // A row that is there for its question alone goes with the answer.
  onCleanup(() => {
    // `hasRow` tells a row that left the piece from a view that is only being taken down, as when
    // its tab closes. In the second case the desk still has the row and must not move on.
    if (isAsked && isOpen() && !props.desk.hasRow(id)) props.desk.goOnFrom(id);
  });
  createEffect(
    on(
      () => props.leaf.tone,
      (now, before) => {
        // Only the coming or going of a question counts. From undefined to "warning" the row is
        // shown as asked, from "warning" to "critical" nothing happens, and from "critical" to
        // undefined the desk goes on. A closed row moves nobody. With `defer`, a question that is
        // there at mounting doesn't count as new.
        if (!isOpen() || Boolean(now) === Boolean(before)) return;
        if (now) props.desk.showAsked(id);
        else props.desk.goOnFrom(id);
      },
      { defer: true },
    ),
  );
  let row: HTMLDivElement | undefined;
  // The next question of a step may come below what is in sight, where the notice of the last answer lies.
  createEffect(
    on(
      () =>
        props.leaf.tone &&
        props.desk
          .leafBlockings(id)
          .map(({ code }) => code)
          .join(),
      (now) => {
        // Without a tone `now` is undefined, and without codes it is "", so in both cases the page
        // stays where it is.
        if (now && isOpen() && row) reveal(row);
      },
      { defer: true },
    ),
  );
  return (
    <div
      ref={row}
      class="piece-leaf"
      data-document-section-id={id}
      data-focused={props.desk.focused() === id ? "true" : undefined}
      data-open-question={props.leaf.tone}
    >
      <button
        type="button"
        class="piece-leaf-head"
        aria-label={`${props.leaf.label} : ${lines().join(", ")}`}
        aria-expanded={isOpen()}
        aria-controls={bodyId}
        onClick={({ currentTarget }) => {
          // The toggle has to come first: `isOpen` then reads the new state, and only opening
          // scrolls. The parent is the whole row, so the body that has just appeared is brought
          // into sight too.
          props.desk.toggle(id);
          if (isOpen() && currentTarget.parentElement) reveal(currentTarget.parentElement);
        }}
      >
        <Dot state={state()} />
        <span class="tolvo-canon-actionicon">
          <OutlineIcon name={icons[id]} size={14} />
        </span>
        <span class="piece-leaf-lines">
          {/* An open question is told below. */}
          <For each={isOpen() && props.leaf.tone ? [props.leaf.label] : lines()}>
            {(line) => <span>{line}</span>}
          </For>
        </span>
        <Show when={badge()}>
          {(text) => (
            <span class="tolvo-canon-badge" data-tone={stateTone(state())}>
              {text()}
            </span>
          )}
        </Show>
        <OutlineIcon name={isOpen() ? "chevron-down" : "chevron-right"} size={14} />
      </button>
      <Show when={isOpen()}>
        <div id={bodyId} class="piece-leaf-body">
          {/* Else the whole piece would go while it reads, and the focus with it. */}
          <Suspense>{props.renderBody(id)}</Suspense>
        </div>
      </Show>
    </div>
  );
}
