/*
 * Draws one row of a plan as a list item: a head button that opens the row, a second button that
 * hands it to the agent, a deadline tag and a body with the children. What the row says about
 * itself is worked out from its actions, so one row serves a single action or a group. Motion and
 * highlight come from the shared desk, while being open is kept outside the row under its names.
 * These values are small functions rather than constants, because Solid tracks a prop only where
 * it is read during rendering.
 */
import { createUniqueId, type ParentProps, Show } from "solid-js";
import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import { isWorkflowActionBlocking } from "../data/workflow/actions";
import { getWorkflowDeadlinePresentation } from "../data/workflow/deadlines";
import { isRowOpen, toggleRow } from "../history/open-rows";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { iconForFamily } from "./family-icons";
import { isAbout, type PlanDesk } from "./plan-desk";
import "./plan-row.css";

/** Where a list stands, and what is said there already. */
export interface ListPlace {
  /** Groups of the same name are open or not in each place by themselves. */
  readonly name: string;
  readonly hidePeriod?: boolean;
  /**
   * Gives way to isNow: the tag is drawn when this is unset or when isNow is set, so a row of what
   * to do first keeps its deadline under a heading that has told it.
   */
  readonly hideDeadline?: boolean;
  /** The day that a heading has told: those with another one say it all the same. */
  readonly deadline?: string | null;
  /** What to do first: each row says when it is late, and shows its way to the agent. */
  readonly isNow?: boolean;
}

/**
 * The texts arrive ready to show. The row reads the actions themselves only for severity, codes,
 * motion, highlight and the legend of the icon.
 */
interface PlanRowProps extends ParentProps {
  /** What it goes by among all that can be open. */
  readonly names: readonly [string, ...string[]];
  /**
   * Read for motionOf and highlighted only; asking the agent goes through onAsk, so the caller
   * decides on the prompt.
   */
  readonly desk: PlanDesk;
  /**
   * With an empty list the row counts as soft, carries no codes, does not move and is not
   * highlighted.
   */
  readonly actions: readonly WorkflowAction[];
  readonly family: string;
  readonly title: string;
  /**
   * Tested for truth, so undefined and an empty text draw nothing, while the text "0" would be
   * drawn.
   */
  readonly count?: string | undefined;
  readonly subtitle?: string | null | undefined;
  /**
   * Joined by a middle dot, and repeated as the tooltip, so the whole line can be read where there
   * is no room for it.
   */
  readonly meta: readonly string[];
  readonly dueDate: string | null;
  /**
   * Titles for the tooltip of the head button, one to a line under a heading; an empty list leaves
   * the button without a tooltip.
   */
  readonly waitsFor: readonly string[];
  readonly onAsk: () => void;
  /**
   * The same for all rows of a list. Its isNow also keeps the ask button marked as always shown,
   * except on nested rows.
   */
  readonly place: ListPlace;
  /** Stands in an opened group, under its icon. */
  readonly isNested?: boolean | undefined;
}

/**
 * The dot belongs to the prefix: "declaration.submit" is a return, a family named "declarations"
 * would not be.
 */
const isReturn = ({ family }: WorkflowAction) => family.startsWith("declaration.");

/**
 * The order of the cases matters. One blocking action makes the whole row blocking, even among
 * returns.
 */
function legendOf(actions: readonly WorkflowAction[]): string | undefined {
  if (actions.some(isWorkflowActionBlocking)) return "Bloquant — requis pour déclarer ou clôturer";
  // A return that blocks nothing gets no legend, since the sentence below says that the
  // declaration can go ahead without it. One return in a mixed group is enough to leave it out.
  if (actions.some(isReturn)) return undefined;
  return "À noter — n'empêche pas la déclaration (mode dégradé)";
}

/** One thing to do, or several alike: what it is, when it is due, and what opens below it. */
export function PlanRow(props: PlanRowProps) {
  // Ties the head button to the body through aria-controls. It is made for each row drawn, so two
  // rows with the same title don't share an id.
  const bodyId = createUniqueId();
  const isBlocking = () => props.actions.some(isWorkflowActionBlocking);
  // A set, as several actions of a group often share a cause: two actions caused by "x" and one by
  // "y" give "x y" in the attribute.
  const codes = () => new Set(props.actions.flatMap(({ caused_by }) => caused_by.map(codeOf)));
  const motion = () => {
    // motionOf is handed over bare, so map calls it without a receiver; an implementation must not
    // rely on "this".
    const motions = props.actions.map(props.desk.motionOf);
    // Leaving wins over coming in. For motions of undefined, "entering" and "exiting" the row is
    // exiting; without the last it is entering, and with no motion at all the attribute is left
    // off.
    return motions.find((motion) => motion === "exiting") ?? motions.find(Boolean);
  };
  // One action about the settled point lights up the whole row, so a group is marked even when
  // only one of its members is concerned.
  const isHighlighted = () =>
    props.actions.some((action) => isAbout(action, props.desk.highlighted()));
  // The two buttons stand side by side and not one in the other, so asking the agent doesn't also
  // open or close the row. Undefined leaves an attribute out altogether, which is why empty codes
  // are turned into it.
  return (
    <li
      class="plan-row"
      data-workflow-codes={[...codes()].join(" ") || undefined}
      data-motion={motion()}
      data-severity={isBlocking() ? "hard" : "soft"}
      data-highlighted={isHighlighted() ? "true" : undefined}
    >
      <div class="plan-row-frame">
        <div class="plan-row-head" data-nested={props.isNested ? "true" : undefined}>
          <div class="plan-row-lines">
            <div class="plan-row-title">
              <button
                type="button"
                class="plan-row-open"
                aria-expanded={isRowOpen(...props.names)}
                aria-controls={bodyId}
                title={
                  props.waitsFor.length > 0
                    ? ["En attente de\u00a0:", ...props.waitsFor.map((title) => `- ${title}`)].join(
                        "\n",
                      )
                    : undefined
                }
                onClick={() => toggleRow(...props.names)}
              >
                <Show when={!props.isNested}>
                  <span
                    class="tolvo-canon-actionicon"
                    data-muted={isBlocking() ? undefined : "true"}
                    title={legendOf(props.actions)}
                    aria-hidden="true"
                  >
                    <OutlineIcon name={iconForFamily(props.family)} size={14} />
                  </span>
                </Show>
                {props.title}
              </button>
              <div class="plan-row-aside">
                <Show when={props.count}>
                  {(count) => <small class="plan-count">{count()}</small>}
                </Show>
                <button
                  type="button"
                  class="plan-row-ask"
                  data-always={props.place.isNow && !props.isNested ? "true" : undefined}
                  aria-label={`Demander à l'agent : ${props.title}`}
                  title="Demander à l'agent"
                  onClick={props.onAsk}
                >
                  <OutlineIcon name="message-circle" size={14} />
                </button>
              </div>
            </div>
            <Show when={props.subtitle}>
              {(subtitle) => <p class="plan-row-subtitle">{subtitle()}</p>}
            </Show>
            <Show when={props.meta.length > 0}>
              <p class="plan-row-meta" title={props.meta.join(" · ")}>
                {props.meta.join(" · ")}
              </p>
            </Show>
          </div>
          <Show when={!props.place.hideDeadline || props.place.isNow}>
            <DeadlineTag day={props.dueDate} />
          </Show>
          <OutlineIcon
            class="plan-row-chevron"
            name={isRowOpen(...props.names) ? "chevron-down" : "chevron-right"}
            size={14}
          />
        </div>
        <Show when={isRowOpen(...props.names)}>
          <div id={bodyId} class="plan-row-body">
            {props.children}
          </div>
        </Show>
      </div>
    </li>
  );
}

/**
 * Typed by the elements of caused_by, so it follows the record when that changes. It may stand
 * below PlanRow because it is first called when a row is drawn, after the module has run.
 */
const codeOf = ({ code }: WorkflowAction["caused_by"][number]) => code;

/** Only for what is due today, or has been. */
function DeadlineTag(props: { readonly day: string | null }) {
  // A function, so the tag follows a change of the day; null is passed on as it is.
  const deadline = () => getWorkflowDeadlinePresentation(props.day);
  // Without a badge nothing is drawn. The warning sign is put before the text only for the
  // critical tone, so lateness is not told by colour alone.
  return (
    <Show when={deadline().badge}>
      {(badge) => (
        <span class="tolvo-canon-badge" data-tone={badge().variant}>
          {badge().variant === "critical" ? "⚠ " : ""}échéance {deadline().day}
        </span>
      )}
    </Show>
  );
}
