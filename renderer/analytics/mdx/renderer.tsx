/*
 * Puts a view on the screen in one of two ways, drawn or as code to edit, under a shared head. One
 * desk holds the state, such as the text, its drawing, the period and the failures, and the parts
 * below read it and call back into it; saving goes through the actions that are built on that
 * desk. The drawn side hands the drawing's data, statuses and scopes to its nodes through
 * contexts. Each signal is read where it is shown, so a change redraws only that place.
 */
import { createEffect, For, type JSX, Show } from "solid-js";
import { Alert } from "../../forms/alert";
import { announce } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { PlaceState } from "../../kit/place-state/place-state";
import { ReportDataCtx, SourceScopeCtx, SourceStatusCtx, SourceWorkCtx } from "../sources/contexts";
import { WorkedExercise } from "../sources/worked-exercise";
import { type Drawing, endsInTable } from "./drawing";
import { SaveButton, type ViewDataMode, ViewHead } from "./head";
import { MdxNodes } from "./nodes";
import { keepUnsavedCode } from "./unsaved-code";
import { createViewActions, type ViewActions } from "./view-actions";
import { createViewDesk, type ViewDesk, type ViewPlace } from "./view-desk";
import "./mdx.css";

interface MdxRendererProps extends ViewPlace {
  readonly viewDataMode?: ViewDataMode;
}

/** A view, a report or a template of the company's folder, with its code behind it. */
export function MdxRenderer(props: MdxRendererProps) {
  // The props go in whole: taking them apart here would freeze their values in Solid.
  const desk = createViewDesk(props);
  const actions = createViewActions(desk);
  // The agent's steps are only looked at.
  if (!props.viewDataMode) keepUnsavedCode(desk);
  // Runs again whenever the mode changes, so the code closes even if the mode is set later. The
  // check above is made just once, when the view is created.
  createEffect(() => {
    if (props.viewDataMode) desk.setCode(false);
  });
  // An empty text still counts as text for the editor, as only undefined closes it. In reading
  // mode the same empty text falls to Missing.
  return (
    <section class="tolvo-work-screen" data-component="mdx-view" lang="fr">
      <ViewHead desk={desk} actions={actions} dataMode={props.viewDataMode} />
      <Show when={desk.isOutdated()}>
        <Outdated desk={desk} />
      </Show>
      <Show
        // Whoever takes all of the code away is about to write another.
        when={desk.isCode() && desk.text() !== undefined}
        fallback={
          <Show when={desk.text()} fallback={<Missing desk={desk} />}>
            <Text desk={desk} />
          </Show>
        }
      >
        <Code desk={desk} actions={actions} />
      </Show>
    </section>
  );
}

const Outdated = (props: { readonly desk: ViewDesk }) => (
  <Alert icon="triangle-alert" tone="warning" title="Fichier modifié entre-temps">
    Votre texte est conservé ici&nbsp;; le sauvegarder remplace l’autre version.{" "}
    <button type="button" class="tolvo-canon-link" onClick={props.desk.dropTyped}>
      Reprendre l’autre version
    </button>
  </Alert>
);

/**
 * A failure goes before the rest. Then "" means a file that was read and is empty, while undefined
 * means that it is still on its way.
 */
const Missing = (props: { readonly desk: ViewDesk }) => (
  <PlaceState
    {...(props.desk.failure()
      ? { state: "failed", message: props.desk.failure() }
      : props.desk.text() === ""
        ? { state: "empty", message: "Ce fichier est vide." }
        : { state: "waiting", message: "Chargement..." })}
  />
);

function Text(props: { readonly desk: ViewDesk }) {
  const { desk } = props;
  const fills = () => {
    const drawing = desk.drawing();
    // A table at the end takes the remaining height only while there are rows. For an empty view
    // or one still loading the ordinary scroll fade stays.
    return drawing !== undefined && !drawing.isEmpty() && endsInTable(drawing.nodes);
  };
  // Decides how markers are told: in a template they are a plain warning, whereas an unfinished
  // report gets the critical one.
  const isTemplate = () => desk.header()?.type === "template";
  // The body is keyed by the drawing: a new drawing builds it anew, while figures that change
  // inside the same drawing leave its elements in place.
  return (
    <div
      class="tolvo-work-screen-scroll"
      classList={{ "tolvo-scroll-fade": !fills() }}
      data-first-block={fills() ? "table" : undefined}
    >
      <Show when={desk.refusal()}>
        {(reason) => (
          <Alert icon="triangle-alert" tone="warning" title="Rapport non disponible">
            {reason()}
            <div data-slot="mdx-periods">
              <For each={desk.fittingPeriods()}>
                {({ periodId, label }) => (
                  <TolvoButton
                    size="small"
                    onClick={() =>
                      announce("tolvo-work-scope-switch", { kind: "period", periodId })
                    }
                  >
                    {label ?? periodId}
                  </TolvoButton>
                )}
              </For>
            </div>
          </Alert>
        )}
      </Show>
      <Show when={desk.isUnfinished()}>
        <Alert icon="triangle-alert" tone="critical" title="Rapport incomplet">
          <Waiting one="section non remplie" many="sections non remplies" of={desk.markers()}>
            par l'agent&nbsp;:
          </Waiting>
          <br />
          Le rapport ne peut pas être affiché tant que les placeholders n'ont pas été remplacés.
        </Alert>
      </Show>
      <Show when={isTemplate() && desk.markers().length > 0}>
        <Alert icon="triangle-alert" tone="warning" title="Template">
          <Waiting one="placeholder" many="placeholders" of={desk.markers()}>
            à remplir par l'agent&nbsp;:
          </Waiting>
        </Alert>
      </Show>
      <Show when={desk.drawing()} keyed>
        {(drawing) => (
          <SourceWorkCtx.Provider value={desk.work}>
            <Body
              drawing={drawing}
              canShowAll={desk.work().kind === "period" && desk.followsWork()}
            />
          </SourceWorkCtx.Provider>
        )}
      </Show>
    </div>
  );
}

/**
 * Two or more take the plural; one takes the singular, and so does zero. Two markers a and b read
 * "2 placeholders", then the children, then "a, b".
 */
const Waiting = (props: {
  readonly one: string;
  readonly many: string;
  readonly of: readonly string[];
  readonly children: JSX.Element;
}) => (
  <>
    {props.of.length} {props.of.length > 1 ? props.many : props.one} {props.children}{" "}
    <code>{props.of.join(", ")}</code>
  </>
);

function Body(props: { readonly drawing: Drawing; readonly canShowAll: boolean }) {
  // Read once and not followed, which holds because the keyed Show above makes a new Body for each
  // drawing.
  const { nodes, view, registries, isEmpty } = props.drawing;
  // What stands above the rows is hidden with them.
  const place = () => {
    // A function and not a value, so that the label is followed when the period becomes known
    // after the first drawing.
    const label = registries.scopes.period()?.label;
    return label ? `«\u00a0${label}\u00a0»` : "le contexte actuel";
  };
  // The body is hidden but stays mounted, so it comes back by itself once isEmpty turns false. The
  // way to all periods is offered only where the caller allows it.
  return (
    <ReportDataCtx.Provider value={registries.reportData}>
      <SourceStatusCtx.Provider value={registries.statuses}>
        <SourceScopeCtx.Provider value={registries.scopes}>
          <div data-slot="mdx-body" hidden={isEmpty()}>
            <MdxNodes nodes={nodes} view={view} />
          </div>
          <Show when={isEmpty()}>
            <Alert icon="info" title="Aucune donnée à afficher">
              La vue «&nbsp;{view.header.title}&nbsp;» ne renvoie aucune ligne pour {place()}.
              <Show when={props.canShowAll}>
                {" "}
                <button
                  type="button"
                  class="tolvo-canon-link"
                  onClick={() => announce("tolvo-work-scope-switch", { kind: "global" })}
                >
                  Afficher toutes les périodes
                </button>
              </Show>
              <WorkedExercise scope={registries.scopes.period()} />
            </Alert>
          </Show>
        </SourceScopeCtx.Provider>
      </SourceStatusCtx.Provider>
    </ReportDataCtx.Provider>
  );
}

function Code(props: { readonly desk: ViewDesk; readonly actions: ViewActions }) {
  const { desk, actions } = props;
  // Looks at the top level of the tree only, and gives nothing while there is no document. It
  // follows the desk, so faults come and go as one types.
  const faults = () =>
    (desk.document()?.ast.children ?? []).flatMap((node) =>
      node.type === "fault" ? [node.reason] : [],
    );
  return (
    <div data-slot="mdx-code">
      <For each={faults()}>
        {(reason) => (
          <Alert icon="triangle-alert" tone="critical" title="Erreur de parsing">
            {reason}
          </Alert>
        )}
      </For>
      <textarea
        aria-label="Code de la vue"
        spellcheck={false}
        wrap="off"
        value={desk.text()}
        onInput={({ currentTarget }) => desk.setText(currentTarget.value)}
        onKeyDown={(event) => {
          // Ctrl or Cmd with S saves. The key is lowered first because Caps Lock or Shift turns it
          // into "S".
          if (event.key.toLowerCase() !== "s" || !(event.ctrlKey || event.metaKey)) return;
          // Keeps the browser from opening its own dialog for saving the page.
          event.preventDefault();
          void actions.save();
        }}
      />
      <footer>
        <Show when={desk.isChanged()}>
          <TolvoButton size="small" variant="ghost" onClick={desk.dropTyped}>
            Annuler les modifications
          </TolvoButton>
        </Show>
        <SaveButton actions={actions} />
      </footer>
    </div>
  );
}
