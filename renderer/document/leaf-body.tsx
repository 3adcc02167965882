/*
 * Draws what one opened row of a piece holds: banners for its open questions, alerts for answers
 * that could not be sent, skipped questions, then the content that belongs to the row's id.
 * LeafBody waits for the piece's detail and passes it to LeafContent, which picks the view, and to
 * BlockingAnswer, which builds the form of a question. Questions, rights and unsaved work come
 * from the desk that all of them share. Most parts that save get the desk's refresh, and what is
 * derived here follows once the piece has been read anew.
 */
import { replaceEqualDeep } from "@tanstack/solid-query";
import {
  createMemo,
  createSignal,
  For,
  type JSX,
  Match,
  type ParentProps,
  Show,
  Switch,
} from "solid-js";
import type { Blocking } from "../../platform/accounting/records/blockings";
import type { DocumentDetail } from "../../platform/accounting/records/document-detail";
import { isStatement } from "../../platform/accounting/records/pieces";
import { isMcpError, mcpErrorText } from "../data/calls/answers";
import { useDatabase } from "../data/context";
import { Alert } from "../forms/alert";
import { SectionBlockingBanner } from "../forms/blocking-banner";
import { AnswerForm } from "../forms/entities/answer-form";
import { blockingDisplayMessage, blockingDisplayTitle } from "../forms/schema/blocking-text";
import {
  buildIssueOverlaysFromBlockings,
  buildMessagesByPathFromIssueOverlays,
} from "../forms/schema/issue-overlays";
import { plainChoices, resolveBlockingContentSpec } from "../forms/schema/resolution";
import { tellAnswered } from "../forms/tell-answered";
import { listOf, recordOf } from "../foundation/values";
import { TolvoButton } from "../kit/button/tolvo-button";
import { SectionActionBar } from "../kit/section/section";
import { JournalEntriesSection } from "../ledger/entries/journal-entries";
import { ReconciliationSection } from "../ledger/reconciliation/reconciliation-section";
import { statementApprovedReversalHeaderIds } from "../ledger/records/statement";
import { AccountingTable } from "../ledger/statements/accounting-table";
import { OperationsTable } from "../ledger/statements/operations-table";
import { ReconciliationTable } from "../ledger/statements/reconciliation-table";
import type { UnsavedWork } from "../state/unsaved-work";
import { ChosenAccount } from "./chosen-account";
import { DocumentCurrencySection } from "./currency-section";
import { DataEditor } from "./data-editor/data-editor";
import { ExtractedFacts } from "./extracted-facts";
import { LinkedPieces } from "./linked-pieces";
import type { PieceDesk } from "./piece-desk";
import { PieceParty } from "./piece-party";
import { QualificationSection } from "./qualification/qualification-section";
import { AssetSchedule, CommitmentSchedule } from "./record-schedules";
import { RecordsList } from "./records-list";
import type { LeafId } from "./rules/navigation";
import { documentReconciliation } from "./rules/piece-navigation";
import { SkipBanner } from "./skip-banner";
import { SoldEquipment } from "./sold-equipment";

/** Shown in another form by its row: the reading of several VAT treatments at once. */
const answeredByFields: readonly Blocking["code"][] = ["tva_treatment_undetermined"];
/** Entries follow from what another row holds. */
const answeredElsewhere: readonly Blocking["code"][] = [
  "posting_error",
  "accounting_validation_rejected",
];

/** Whether a question about amounts has a form of its own. Several rates are put right line by line. */
const asksForTotals = ({ code, resolution_schema }: Blocking, { source_file }: DocumentDetail) =>
  code !== "tva_mismatch" ||
  (resolution_schema !== undefined &&
    listOf(recordOf(source_file?.extract_json?.montants).detail_ht).length <= 1);

/** Said and settled by the rows of the table below. */
const settledBelow: readonly Blocking["code"][] = ["unreconciled_inflow", "unreconciled_outflow"];

/** What an opened row shows: its open questions with their answers, then what stands in it, with remarks on that. */
export function LeafBody(props: ParentProps<{ readonly desk: PieceDesk; readonly leaf: LeafId }>) {
  // Two codes get no banner because the rows of the table settle them. They are still in the
  // desk's own list, which LeafContent reads unfiltered.
  const questions = () =>
    props.desk.leafBlockings(props.leaf).filter(({ code }) => !settledBelow.includes(code));
  // The navigation is a list of groups with the rows as their children, so it is flattened before
  // the search. A row that isn't in it counts as having skipped nothing.
  const skippedCodes = () =>
    props.desk
      .navigation()
      .flatMap(({ children }) => children)
      .find(({ id }) => id === props.leaf)?.skippedCodes ?? [];
  // Texts that a form could not send any more. They are kept here and not in BlockingAnswer,
  // because that form goes away together with its question, and the text would go with it. Closing
  // an alert filters by the text, so two equal texts close together.
  const [unsent, setUnsent] = createSignal<readonly string[]>([]);
  // For questions that no form here can answer: leads to the section where the cause can be put
  // right. For a statement that is the reconciliation, for other pieces the annotation.
  const correct = () => {
    const hasMovements = isStatement(props.desk.facts()?.nature);
    props.desk.focusSection(hasMovements ? "reconciliation" : "annotation");
  };
  // Nothing is drawn before the detail is there. `detail` is an accessor, so a piece read anew
  // updates the parts in place. Keying this Show would build everything again and lose what is
  // being typed.
  return (
    <Show when={props.desk.detail()}>
      {(detail) => (
        <>
          {/* By code: an answer that is being typed stays while the piece is read anew. */}
          <For each={questions().map(({ code }) => code)}>
            {(code) => (
              <Show when={questions().find((one) => one.code === code)}>
                {(blocking) => (
                  <SectionBlockingBanner
                    blocking={blocking()}
                    isNextStep={blocking().isNextStep}
                    entityType="document"
                    entityId={props.desk.docId}
                    day={detail().document.doc_date}
                    onResolved={props.desk.refresh}
                    hasCorrections={props.desk.hasCorrections()}
                    heldBackBy={props.desk.heldBackBy}
                  >
                    <Show
                      when={answeredElsewhere.includes(code)}
                      fallback={
                        <BlockingAnswer
                          detail={detail()}
                          blocking={blocking()}
                          unsaved={props.desk.unsaved}
                          onUnsent={(typed) => setUnsent([...unsent(), typed])}
                        />
                      }
                    >
                      <SectionActionBar
                        right={
                          <TolvoButton variant="primary" size="small" onClick={correct}>
                            Corriger la pièce
                          </TolvoButton>
                        }
                      />
                    </Show>
                  </SectionBlockingBanner>
                )}
              </Show>
            )}
          </For>
          <For each={unsent()}>
            {(typed) => (
              <Alert icon="triangle-alert" title="Question réglée entre-temps" tone="warning">
                <p>Votre saisie n'a pas été enregistrée&nbsp;: {typed}</p>
                <button
                  type="button"
                  class="tolvo-canon-alert-link"
                  onClick={() => setUnsent(unsent().filter((one) => one !== typed))}
                >
                  Fermer
                </button>
              </Alert>
            )}
          </For>
          <Show when={skippedCodes().length > 0}>
            <SkipBanner
              document={detail().document}
              codes={skippedCodes()}
              onResumed={props.desk.refresh}
            />
          </Show>
          {props.children}
          <Show when={props.leaf === "annotation-document"}>
            <DocumentCurrencySection document={detail().document} />
          </Show>
          <LeafContent desk={props.desk} leaf={props.leaf} detail={detail()} />
        </>
      )}
    </Show>
  );
}

interface LeafProps {
  readonly desk: PieceDesk;
  readonly leaf: LeafId;
  /**
   * Handed on from inside the Show of LeafBody, so it is there whenever a view is drawn, and no
   * view has to check for it.
   */
  readonly detail: DocumentDetail;
}

function LeafContent(props: LeafProps): JSX.Element {
  // Asked of the desk for each row, so one row of a piece can be open to changes while another is
  // just for reading. Without this right the annotation rows fall back to ExtractedFacts.
  const isEditable = () => props.desk.capability(props.leaf).editable;
  // Tells statements from other pieces. Two row ids, reconciliation-overview and
  // comptabilisation-entries, have a view for either sort.
  const hasMovements = () => isStatement(props.detail.document.nature);
  /** By field; what the banner says already only marks its fields. */
  const messages = () => {
    // All open questions of the row are taken, not just those with a banner here, so that each
    // field concerned is marked.
    const open = props.desk.leafBlockings(props.leaf);
    // The banner's wording, worked out in the same way for each question: its message, or its
    // title where there is none. The comparison below is by exact text.
    const said = open.map((one) => blockingDisplayMessage(one) ?? blockingDisplayTitle(one));
    const all = buildMessagesByPathFromIssueOverlays(buildIssueOverlaysFromBlockings(open));
    // A text that was said becomes an empty one and isn't removed, because the entry is what marks
    // the field. If a field has the texts A and B and the banner says A, the editor gets "" and B:
    // marked, with B alone to read.
    return new Map(
      [...all].map(([key, own]) => [key, own.map((text) => (said.includes(text) ? "" : text))]),
    );
  };
  // What the reading view shows. Most rows get everything that was extracted, or an empty record
  // without a source file; the bank row gets its two fields.
  const facts = () => {
    const data = props.detail.source_file?.extract_json ?? {};
    if (props.leaf !== "annotation-banque") return data;
    // The two fields prefer opposite sources. For the IBAN the known account goes first and the
    // extracted one fills in; for the bank's name it is the other way round. With IBAN 1 read and
    // IBAN 2 on the account, 2 is shown; with bank X read and bank Y on the account, X is shown.
    // Empty texts give way too, since `||` is used and not `??`.
    const { iban, banque } = bankFields(props.detail).fallback;
    // The account tells what was misread, once that is put right there.
    return { iban: iban || data.iban, banque: data.banque || banque };
  };
  // The first Match that holds wins, so the order counts. For reconciliation-overview and
  // comptabilisation-entries the statement's tables stand before the general sections, which carry
  // no condition on the nature. Moved below them, the tables would never be reached.
  return (
    <Switch>
      <Match when={props.leaf === "annotation-tiers"}>
        <PieceParty desk={props.desk} party={props.detail.third_party} />
      </Match>
      <Match when={props.leaf === "annotation-document" || props.leaf === "annotation-banque"}>
        <Show
          when={isEditable() && props.detail.source_file}
          fallback={<ExtractedFacts nature={props.detail.document.nature} data={facts()} />}
        >
          <Show when={props.leaf === "annotation-banque"}>
            <ChosenAccount detail={props.detail} onSaved={props.desk.refresh} />
          </Show>
          <DataEditor
            nature={props.detail.document.nature}
            work={props.desk.data}
            messages={messages()}
            askedElsewhere={
              props.desk
                .leafBlockings(props.leaf)
                .some((one) => one.code === "tva_mismatch" && asksForTotals(one, props.detail))
                ? "montants"
                : undefined
            }
            {...(props.leaf === "annotation-banque" && bankFields(props.detail))}
          />
        </Show>
      </Match>
      <Match when={props.leaf === "annotation-engagements"}>
        <RecordsList
          desk={props.desk}
          leaf="annotation-engagements"
          records={props.detail.commitments}
          renderSchedule={(record) => <CommitmentSchedule commitment={record} />}
        />
      </Match>
      <Match when={props.leaf === "qualification-immobilisation"}>
        <SoldEquipment
          assets={props.detail.sold_assets}
          isEditable={isEditable()}
          onSaved={props.desk.refresh}
        />
        {/* What is sold isn't bought by the same piece. */}
        <Show when={props.detail.sold_assets.length === 0}>
          <RecordsList
            desk={props.desk}
            leaf="qualification-immobilisation"
            records={props.detail.fixed_assets}
            renderSchedule={(record) => <AssetSchedule asset={record} />}
          />
        </Show>
      </Match>
      <Match when={props.leaf === "qualification-deductibilite"}>
        <Show
          when={props.detail.document.metadata.qualification}
          fallback={
            // A question says itself what is missing; sales have no deductibility.
            <Show when={props.desk.leafBlockings(props.leaf).length === 0}>
              <p>Aucune donnée de qualification. L'agent doit d'abord analyser le document.</p>
            </Show>
          }
        >
          {(qualification) => (
            <QualificationSection
              document={props.detail.document}
              qualification={qualification()}
              isEditable={isEditable()}
              isPending={props.desk
                .leafBlockings(props.leaf)
                .some(({ code }) => code === "qualification_pending")}
              onSaved={props.desk.refresh}
            />
          )}
        </Show>
      </Match>
      <Match when={hasMovements() && props.leaf === "reconciliation-overview"}>
        <ReconciliationTable
          detail={props.detail}
          isEditable={isEditable()}
          asked={props.desk.askedMovement()}
        />
      </Match>
      <Match when={hasMovements() && props.leaf === "comptabilisation-entries"}>
        <AccountingTable detail={props.detail} heldBackBy={props.desk.heldBackBy} />
      </Match>
      <Match when={props.leaf === "annotation-operations"}>
        <OperationsTable detail={props.detail} isEditable={isEditable()} />
      </Match>
      <Match when={props.leaf === "reconciliation-overview"}>
        <ReconciliationSection
          detail={props.detail}
          {...documentReconciliation(props.detail)}
          isEditable={isEditable()}
        />
      </Match>
      <Match when={props.leaf === "comptabilisation-entries"}>
        <JournalEntriesSection
          entries={props.detail.journal_entries}
          reversed={statementApprovedReversalHeaderIds(props.detail.linked_ods.children)}
        />
      </Match>
      <Match when={props.leaf === "ecritures-liees-list"}>
        <LinkedPieces detail={props.detail} />
      </Match>
    </Switch>
  );
}

/** A statement that doesn't name its bank came in on an account that is known. */
const bankFields = ({ bank_account: account }: DocumentDetail) => ({
  only: ["iban", "banque"],
  fallback: { iban: account?.iban, banque: account?.bank_name },
});

/** The form of a question that a click can't answer. */
function BlockingAnswer(props: {
  readonly detail: DocumentDetail;
  readonly blocking: Blocking;
  /**
   * Store for what is typed but not sent. It belongs to the desk, so a draft doesn't hang on this
   * component staying mounted.
   */
  readonly unsaved: UnsavedWork;
  /**
   * Receives the typed text when it can no longer be sent; LeafBody turns it into an alert.
   */
  readonly onUnsent: (typed: string) => void;
}) {
  const database = useDatabase();
  // Name of the draft in the store. With the code in it, two questions on one piece don't
  // overwrite each other's answers.
  const part = () => `answer-${props.blocking.code}`;
  // Works out the form, or undefined where this question gets none. The banner around it is shown
  // in either case.
  const read = () => {
    if (answeredByFields.includes(props.blocking.code)) return undefined;
    // A tva_mismatch gets a form here if it has a resolution schema and the extract has at most
    // one line in detail_ht. With two lines, say at 20 and 10 percent, the result is undefined.
    // The same test decides in LeafContent whether the editor is told that "montants" is asked
    // elsewhere, so both places have to use this one function.
    if (!asksForTotals(props.blocking, props.detail)) return undefined;
    const { document, source_file } = props.detail;
    // Everything the form depends on is read from props in here, so the memo below runs again when
    // the question or the piece changes.
    const spec = resolveBlockingContentSpec({
      blocking: props.blocking,
      entityType: "document",
      nature: document.nature,
      extractData: source_file?.extract_json ?? undefined,
      qualification: document.metadata.qualification,
      amount: document.amount,
    });
    // A form without fields would leave nothing to fill in, so it counts as no form, like every
    // other kind of spec.
    return spec.kind === "generic_form" && spec.config.fields.length > 0 ? spec : undefined;
  };
  // The field in hand keeps the focus, and its open list, while the piece is read anew.
  const form = createMemo<ReturnType<typeof read>>((before) => replaceEqualDeep(before, read()));
  // Plain choices go before the form: as soon as there is one, the form stays away, even if a spec
  // was found. `spec` is an accessor, so a changed spec reaches the mounted form instead of
  // replacing it.
  return (
    <Show when={plainChoices(props.blocking).length === 0 && form()}>
      {(spec) => (
        <AnswerForm
          config={spec().config}
          initialValues={spec().initialValues}
          kept={{
            // The name is worked out at each call, so reading and writing meet in the same draft
            // even if the question in props has changed.
            read: () => props.unsaved.read(part()),
            write: (answer) => props.unsaved.write(part(), answer),
          }}
          onUnsent={props.onUnsent}
          onSubmit={async (answer) => {
            const { id } = props.detail.document;
            // The answer is filed under the piece and the code of the question, not under an id of
            // its own.
            const told = await database.resolveBlocking(
              "document",
              id,
              props.blocking.code,
              answer,
            );
            // What is returned here goes back to the form: a text if the answer was refused,
            // undefined if it was taken. This check has to come before the next line, or a refusal
            // would be told as an answer.
            if (isMcpError(told)) return mcpErrorText(told);
            tellAnswered(database, told);
            return undefined;
          }}
        />
      )}
    </Show>
  );
}
