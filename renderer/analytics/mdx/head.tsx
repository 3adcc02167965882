/*
 * Draws the head of a view: its kind, title and period, then the buttons that fit its state. The
 * desk tells what the view is and whether it was changed, the actions save, export and generate,
 * and nothing here keeps state of its own. Where a data mode is given, the switch between the
 * agent's rows and live ones takes the place of the code toggle. A changed view has to be saved
 * before a report can be made from it.
 */
import { Show } from "solid-js";
import { attributesOf, isElement } from "../../../platform/accounting/records/view-file";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { Switch } from "../../kit/switch/switch";
import { TolvoTag } from "../../kit/tag/tag";
import { TolvoWorkHead } from "../../kit/work-screen/work-screen";
import { countOf } from "./drawing";
import type { ViewActions } from "./view-actions";
import type { ViewDesk } from "./view-desk";

/** Where the rows of an agent's view come from. */
export interface ViewDataMode {
  /** Whether there are rows that the agent received. */
  readonly available: boolean;
  readonly mode: "agent" | "live";
  readonly setMode: (mode: "agent" | "live") => void;
  readonly agentTitle?: string;
}

interface HeadProps {
  readonly desk: ViewDesk;
  readonly actions: ViewActions;
  /**
   * Without it the head shows the code toggle. With it, but with no rows of the agent available,
   * neither the toggle nor the switch is there.
   */
  readonly dataMode: ViewDataMode | undefined;
}

/**
 * The keys are the types a header can have, as ViewHead looks its label up by them: a new type
 * needs an entry here.
 */
const kinds = { view: "Vue", report: "Rapport", template: "Template" } as const;

export function ViewHead(props: HeadProps) {
  // These two are read once, and stay live because what they tell is asked through calls. dataMode
  // is read from props each time, so it may come or go later.
  const { desk, actions } = props;
  // While there is no header yet, the view counts as a plain "view".
  const type = () => desk.header()?.type ?? "view";
  // The PDF button waits as long as the drawing is still reading, and a missing drawing counts as
  // reading, so that no half-filled page is exported.
  return (
    <TolvoWorkHead>
      <TolvoTag variant={type() === "template" ? "warning" : "info"}>{kinds[type()]}</TolvoTag>
      <h1 title={desk.told(desk.header()?.title)}>{desk.told(desk.header()?.title)}</h1>
      <small>{desk.told(desk.header()?.period)}</small>
      <Show when={props.dataMode} fallback={<CodeToggle desk={desk} />}>
        {(data) => (
          <Show when={data().available}>
            <span title={data().agentTitle}>
              <Switch
                checked={data().mode === "agent"}
                onChange={(isAgent) => data().setMode(isAgent ? "agent" : "live")}
              >
                Vu par l'agent
              </Switch>
            </span>
          </Show>
        )}
      </Show>
      <Show when={desk.isChanged() && !desk.isCode()}>
        <SaveButton actions={actions} />
      </Show>
      <Show when={canGenerate(desk)}>
        <GenerateButton desk={desk} actions={actions} />
      </Show>
      <Show when={desk.header()?.pdf}>
        <TolvoButton
          variant="primary"
          size="small"
          disabled={actions.exporting.running() || (desk.drawing()?.isReading() ?? true)}
          onClick={actions.exportPdf}
        >
          <OutlineIcon name="file-down" />
          {actions.exporting.running() ? "Export..." : "PDF"}
        </TolvoButton>
      </Show>
    </TolvoWorkHead>
  );
}

/** Reports keep no answers of tools. */
function canGenerate({ header, refusal, document }: ViewDesk): boolean {
  // A file that has no parsed document gives an empty list here, so the count below is zero.
  const nodes = document()?.ast.children ?? [];
  const usesTool =
    countOf(
      nodes,
      (node) => isElement(node) && node.name === "Source" && "tool" in attributesOf(node),
    ) > 0;
  // A refused file can't be generated from either. A single Source with a "tool" attribute is
  // enough to rule a template out, whatever the attribute says.
  return header()?.type === "template" && !refusal() && !usesTool;
}

/**
 * The spoken name stays the same and aria-pressed tells the state. If the name changed as well, a
 * screen reader would tell the state twice, and the two would contradict each other. Only the
 * title changes.
 */
function CodeToggle(props: { readonly desk: ViewDesk }) {
  const title = () => (props.desk.isCode() ? "Afficher le rendu" : "Afficher le code");
  return (
    <button
      type="button"
      class="tolvo-canon-iconbtn"
      data-variant={props.desk.isCode() ? undefined : "ghost"}
      title={title()}
      aria-label="Afficher le code"
      aria-pressed={props.desk.isCode()}
      onClick={() => props.desk.setCode(!props.desk.isCode())}
    >
      <OutlineIcon name="code" />
    </button>
  );
}

/** What one typed is drawn before it is kept. */
export const SaveButton = (props: Pick<HeadProps, "actions">) => (
  <TolvoButton
    variant="primary"
    size="small"
    disabled={props.actions.saving.running()}
    onClick={props.actions.save}
  >
    {props.actions.saving.running() ? "Sauvegarde..." : "Sauvegarder"}
  </TolvoButton>
);

function GenerateButton(props: Pick<HeadProps, "desk" | "actions">) {
  const { desk, actions } = props;
  // Markers are the places where the agent has to write. They change only the wording here: both
  // labels lead to the same actions.generate.
  const asksAgent = () => desk.markers().length > 0;
  const label = () => (asksAgent() ? "Demander à l'agent" : "Générer");
  const title = () => {
    // This comes first because it tells why the button is disabled.
    if (desk.isChanged()) return "Sauvegardez d'abord vos modifications";
    return asksAgent()
      ? "Demander à l'agent de générer ce rapport"
      : "Générer un rapport figé depuis ce template";
  };
  return (
    <TolvoButton
      size="small"
      title={title()}
      // A report is made from the file as it is kept.
      disabled={actions.generating.running() || desk.isChanged()}
      onClick={actions.generate}
    >
      <OutlineIcon name="file-output" />
      {actions.generating.running() ? "Génération…" : label()}
    </TolvoButton>
  );
}
