/*
 * Lets a user change the nature of a piece or cut a PDF into segments that each have their own
 * nature. One signal holds the list of segments, and it never gets empty. Every field writes to it
 * through change, and what is derived from it decides which rows show, whether the pages are in
 * order and whether the button can be pressed. Submitting sends the list to the database and
 * reports its answer; only a success closes the dialog and calls onDone.
 */
import { createSignal, createUniqueId, Index, Show } from "solid-js";
import { type Nature, natureLabel, natureLabels } from "../../platform/accounting/records/labels";
import { isOfFormerBooks } from "../../platform/accounting/records/pieces";
import { isMcpError, mcpErrorText } from "../data/calls/answers";
import { useDatabase } from "../data/context";
import { tellFailure } from "../forms/failure";
import { createTask } from "../forms/task";
import { tellUndoable } from "../forms/tell-answered";
import { counted } from "../foundation/plural";
import { TolvoButton } from "../kit/button/tolvo-button";
import { TolvoIconButton } from "../kit/button/tolvo-icon-button";
import { Checkbox } from "../kit/checkbox/checkbox";
import { useDialog } from "../kit/dialog/stack";
import { TolvoDialog, TolvoDialogActions } from "../kit/dialog/tolvo-dialog";
import { SettingsRow, SettingsSelectRow } from "../kit/settings-row/settings-row";
import { TolvoTextInput } from "../kit/text-field/tolvo-text-input";
import {
  nextSegment,
  type PieceSegment,
  pagesProblem,
  segmentDescription,
  segmentRequests,
} from "./rules/segments";

/**
 * Object.keys gives plain strings, hence the cast. The options keep the order of natureLabels. A
 * piece may itself have one of the natures left out here, which is why added segments need a
 * fallback.
 */
const offered = (Object.keys(natureLabels) as Nature[])
  .filter((nature) => !isOfFormerBooks(nature) && nature !== "OPENING_BALANCES")
  .map((value) => ({ value, label: natureLabels[value] }));

/** Gives a piece another nature, or cuts a PDF into several pieces. */
export function ReclassifyDialog(props: {
  readonly docId: string;
  readonly nature: Nature;
  readonly isPdf: boolean;
  readonly totalPages: number;
  /** Told whether what was read from the piece is gone. */
  readonly onDone: (isUnread: boolean) => void;
}) {
  const database = useDatabase();
  const dialog = useDialog();
  const task = createTask();
  /** Of a segment that is added. */
  const nature = offered.some(({ value }) => value === props.nature)
    ? props.nature
    : "FACTURE_FOURNISSEUR";
  // When ticked, segments are told apart by a mark typed for each of them, and the page check, the
  // limit and the request all follow this flag.
  const [sharesPages, setSharesPages] = createSignal(false);
  // The component body runs once, so this is fixed from the props at opening. Page numbers are
  // text because they are edited in text fields.
  const whole = {
    first: "1",
    last: String(props.totalPages),
    type: props.nature,
    keep: true,
    summary: "",
  };
  // A single whole segment stands for a plain change of nature; a second one turns the dialog into
  // a cut.
  const [segments, setSegments] = createSignal<readonly PieceSegment[]>([whole]);
  // Back at one segment, there is no cut any more. Its page fields, mark and checkbox for keeping
  // annotations may be hidden then, so their values have to be reset.
  const remove = (index: number) =>
    setSegments((now) => {
      // toSpliced returns a copy, so the signal gets a new array and its readers run again.
      const [only, ...others] = now.toSpliced(index, 1);
      // With three segments, removing one keeps the other two as they are. With two, the survivor
      // keeps only its type: one that covered pages 3 to 5 of 8 covers 1 to 8 again.
      return only && others.length > 0
        ? [only, ...others]
        : [{ ...whole, type: only?.type ?? nature }];
    });
  // Merges a patch into one segment and leaves the other objects as they are. The rows are drawn
  // by Index, which goes by position, so replacing a segment while somebody types doesn't rebuild
  // its inputs.
  const change = (index: number, more: Partial<PieceSegment>) =>
    setSegments((now) => now.map((one, at) => (at === index ? { ...one, ...more } : one)));
  const isCut = () => segments().length > 1;
  // A cut is always worth sending. Without one, only another nature is: ticking the shared page
  // box or typing a mark alone leaves the button disabled.
  const isNews = () => isCut() || segments()[0]?.type !== props.nature;
  // Segments with pages of their own can't outnumber the pages, while those on a shared page may
  // go up to 12. For a PDF of one page the button that adds a segment therefore appears only once
  // the box is ticked.
  const most = () => (sharesPages() ? 12 : props.totalPages);
  // A single segment has no page fields to get wrong, so it is never checked. Any other value than
  // undefined is shown and blocks the button.
  const problem = () =>
    isCut() ? pagesProblem(segments(), props.totalPages, sharesPages()) : undefined;

  // While this runs, task.running() disables the button, so a second click can't send the same cut
  // again.
  const submit = () =>
    task.start(async () => {
      const answer = await database.reclassifyDocument(
        props.docId,
        segmentRequests(segments(), sharesPages()),
      );
      // An answer that is an error leaves the dialog open with the segments as typed, and onDone
      // isn't called.
      if (isMcpError(answer)) return tellFailure(mcpErrorText(answer));
      const unread = answer.segments_to_annotate;
      // Counts the segments that the answer lists for annotation, not those in the dialog. At 0
      // the message says that the piece was reclassified, otherwise that the agent has to read.
      const count = unread.length;
      // What was read goes with its nature.
      tellUndoable(
        database,
        answer,
        count === 0 ? "Pièce reclassée" : "À faire lire par l'agent",
        isCut() ? `${count} segment(s) à annoter` : `Vers ${natureLabel(segments()[0]?.type)}`,
      );
      dialog.close();
      // True only if the piece itself is among the segments to annotate. If only other segments
      // are, its own reading still stands and this is false.
      props.onDone(unread.some(({ segment_id }) => segment_id === props.docId));
    });
  return (
    <TolvoDialog lang="fr" title="Reclasser le document" variant="form" fit>
      <div>
        <Show when={props.isPdf}>
          <div class="tolvo-canon-fieldrows">
            <SettingsRow title="Document PDF">
              <span class="tolvo-canon-fieldrow-value">{counted(props.totalPages, "page")}</span>
            </SettingsRow>
            <SettingsRow title="Découpage">
              <Checkbox checked={sharesPages()} onChange={setSharesPages}>
                Même page
              </Checkbox>
            </SettingsRow>
          </div>
        </Show>
        <Index each={segments()}>
          {(segment, index) => (
            <section class="piece-segment">
              <header class="entity-rows-head">
                <div>
                  <h3 class="tolvo-canon-section-title">Segment {index + 1}</h3>
                  <Show when={props.isPdf}>
                    <p class="tolvo-canon-section-sub">
                      {segmentDescription(segment(), sharesPages())}
                    </p>
                  </Show>
                </div>
                <Show when={isCut()}>
                  <TolvoIconButton
                    icon="trash-2"
                    aria-label={`Supprimer le segment ${index + 1}`}
                    onClick={() => remove(index)}
                  />
                </Show>
              </header>
              <div class="tolvo-canon-fieldrows">
                <Show when={props.isPdf && isCut()}>
                  <Pages segment={segment()} onChange={(more) => change(index, more)} />
                </Show>
                <SettingsSelectRow
                  title="Nature"
                  options={offered}
                  current={segment().type}
                  placeholder="—"
                  onSelect={(type) => change(index, { type })}
                />
                <Show when={sharesPages()}>
                  <SettingsRow title="Repère">
                    <TolvoTextInput
                      aria-label="Repère du document"
                      placeholder="haut, bas, droite..."
                      value={segment().summary}
                      onInput={({ currentTarget }) =>
                        change(index, { summary: currentTarget.value })
                      }
                    />
                  </SettingsRow>
                </Show>
                <Show when={isCut()}>
                  <SettingsRow title="Annotation">
                    <Checkbox checked={segment().keep} onChange={(keep) => change(index, { keep })}>
                      Conserver
                    </Checkbox>
                  </SettingsRow>
                </Show>
              </div>
            </section>
          )}
        </Index>
        <Show when={props.isPdf && most() > 1}>
          <TolvoButton
            disabled={segments().length >= most()}
            variant="secondary"
            size="small"
            icon="plus-small"
            onClick={() =>
              setSegments((now) => nextSegment(now, props.totalPages, nature, sharesPages()))
            }
          >
            Ajouter un segment
          </TolvoButton>
        </Show>
      </div>
      <TolvoDialogActions>
        <Show when={problem()}>
          <span class="tolvo-canon-message" data-tone="critical">
            {problem()}
          </span>
        </Show>
        <TolvoButton
          variant="primary"
          disabled={task.running() || problem() !== undefined || !isNews()}
          onClick={() => void submit()}
        >
          {isCut() ? "Segmenter" : "Reclasser"}
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}

/**
 * Holds no state: each field sends a patch with its own end of the range, which the parent merges,
 * so typing the last page can't overwrite the first. The text goes up unchecked.
 */
function Pages(props: {
  readonly segment: PieceSegment;
  readonly onChange: (more: Partial<PieceSegment>) => void;
}) {
  const titleId = createUniqueId();
  return (
    <SettingsRow title="Pages" titleId={titleId}>
      <TolvoTextInput
        aria-label="Page de début"
        inputmode="numeric"
        value={props.segment.first}
        onInput={({ currentTarget }) => props.onChange({ first: currentTarget.value })}
      />
      à
      <TolvoTextInput
        aria-label="Page de fin"
        inputmode="numeric"
        value={props.segment.last}
        onInput={({ currentTarget }) => props.onChange({ last: currentTarget.value })}
      />
    </SettingsRow>
  );
}
