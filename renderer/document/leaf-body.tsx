import { For, type JSX, Match, Show, Switch } from "solid-js";
import type { Blocking } from "../../platform/accounting/records/blockings";
import type { DocumentDetail } from "../../platform/accounting/records/document-detail";
import { isMcpError, mcpErrorText } from "../data/calls/answers";
import { useDatabase } from "../data/context";
import { SectionBlockingBanner } from "../forms/blocking-banner";
import { AnswerForm } from "../forms/entities/answer-form";
import {
  COMMITMENT_CONFIG,
  FIXED_ASSET_CONFIG,
  THIRD_PARTY_CONFIG,
} from "../forms/entities/entity-configs";
import { EntityFieldRows } from "../forms/entities/entity-rows";
import {
  buildIssueOverlaysFromBlockings,
  buildMessagesByPathFromIssueOverlays,
} from "../forms/schema/issue-overlays";
import { resolveBlockingContentSpec } from "../forms/schema/resolution";
import { JournalEntriesSection } from "../ledger/entries/journal-entries";
import { ReconciliationSection } from "../ledger/reconciliation/reconciliation-section";
import { OperationsTable, type StatementView } from "../ledger/statements/operations-table";
import { DocumentCurrencySection } from "./currency-section";
import { DataEditor } from "./data-editor/data-editor";
import { ExtractedFacts } from "./extracted-facts";
import { LinkedPieces } from "./linked-pieces";
import type { PieceDesk } from "./piece-desk";
import { QualificationSection } from "./qualification/qualification-section";
import { RecordsList } from "./records-list";
import type { LeafId } from "./rules/navigation";
import { documentReconciliation } from "./rules/piece-navigation";
import { SkipBanner } from "./skip-banner";

/** What the rows of a statement say of its movements. */
const statementViews: Readonly<Partial<Record<LeafId, StatementView>>> = {
  "annotation-operations": "reconciliation",
  "reconciliation-overview": "reconciliation",
  "comptabilisation-entries": "accounting",
};

/** Shown in another form by its row: the reading of several VAT treatments at once. */
const answeredByFields: readonly Blocking["code"][] = ["tva_treatment_undetermined"];

/** What an opened row shows: its open questions with their answers, then what stands in it. */
export function LeafBody(props: { readonly desk: PieceDesk; readonly leaf: LeafId }) {
  const skippedCodes = () =>
    props.desk
      .navigation()
      .flatMap(({ children }) => children)
      .find(({ id }) => id === props.leaf)?.skippedCodes ?? [];
  return (
    <Show when={props.desk.detail()}>
      {(detail) => (
        <>
          <For each={props.desk.leafBlockings(props.leaf)}>
            {(blocking) => (
              <SectionBlockingBanner
                blocking={blocking}
                entityType="document"
                entityId={props.desk.docId()}
                onResolved={props.desk.refresh}
              >
                <BlockingAnswer desk={props.desk} detail={detail()} blocking={blocking} />
              </SectionBlockingBanner>
            )}
          </For>
          <Show when={skippedCodes().length > 0}>
            <SkipBanner
              document={detail().document}
              codes={skippedCodes()}
              onResumed={props.desk.refresh}
            />
          </Show>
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
  readonly detail: DocumentDetail;
}

function LeafContent(props: LeafProps): JSX.Element {
  const isEditable = () => props.desk.capability(props.leaf).editable;
  const isStatement = () => props.detail.document.nature === "RELEVE_BANCAIRE";
  /** What the question on equipment knows of it already. */
  const assetToRecord = () => {
    const open = props.desk
      .leafBlockings(props.leaf)
      .find(({ code }) => code === "immobilisation_pending");
    return open?.details?.context ?? {};
  };
  const messages = () =>
    buildMessagesByPathFromIssueOverlays(
      buildIssueOverlaysFromBlockings(props.desk.leafBlockings(props.leaf)),
    );
  return (
    <Switch>
      <Match when={props.leaf === "annotation-tiers"}>
        <Show when={props.detail.third_party} fallback={<p>Aucun tiers rattaché.</p>}>
          {(party) => (
            <EntityFieldRows
              config={THIRD_PARTY_CONFIG}
              entityId={party().id}
              record={{ ...party() }}
              readOnly={!isEditable()}
              onSaved={props.desk.refresh}
            />
          )}
        </Show>
      </Match>
      <Match when={props.leaf === "annotation-document" || props.leaf === "annotation-banque"}>
        <Show
          when={isEditable() && props.detail.source_file}
          fallback={<ExtractedFacts detail={props.detail} />}
        >
          {(file) => (
            <DataEditor
              nature={props.detail.document.nature}
              data={file().extract_json ?? {}}
              sourceFileId={file().id}
              messages={messages()}
              setDraft={props.desk.setDraft}
              {...(props.leaf === "annotation-banque" && { only: ["iban", "banque"] })}
            />
          )}
        </Show>
      </Match>
      <Match when={props.leaf === "annotation-engagements"}>
        <RecordsList
          desk={props.desk}
          leaf={props.leaf}
          config={COMMITMENT_CONFIG}
          records={props.detail.commitments}
          initialValues={{ source_doc_id: props.detail.document.id }}
          newLabel="Nouvel engagement"
        />
      </Match>
      <Match when={props.leaf === "qualification-immobilisation"}>
        <RecordsList
          desk={props.desk}
          leaf={props.leaf}
          config={FIXED_ASSET_CONFIG}
          records={props.detail.fixed_assets}
          initialValues={{ source_doc_id: props.detail.document.id, ...assetToRecord() }}
          newLabel="Nouvelle immobilisation"
        />
      </Match>
      <Match when={props.leaf === "qualification-deductibilite"}>
        <Show
          when={props.detail.document.metadata.qualification}
          fallback={
            <p>Aucune donnée de qualification. L'agent doit d'abord analyser le document.</p>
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
      <Match when={isStatement() && statementViews[props.leaf]}>
        {(view) => <OperationsTable movements={props.detail.bank_transactions} view={view()} />}
      </Match>
      <Match when={props.leaf === "reconciliation-overview"}>
        <ReconciliationSection
          detail={props.detail}
          {...documentReconciliation(props.detail)}
          isEditable={isEditable()}
        />
      </Match>
      <Match when={props.leaf === "comptabilisation-entries"}>
        <JournalEntriesSection entries={props.detail.journal_entries} />
      </Match>
      <Match when={props.leaf === "ecritures-liees-list"}>
        <LinkedPieces detail={props.detail} />
      </Match>
    </Switch>
  );
}

/** The form of a question that a click can't answer. */
function BlockingAnswer(props: {
  readonly desk: PieceDesk;
  readonly detail: DocumentDetail;
  readonly blocking: Blocking;
}) {
  const database = useDatabase();
  const form = () => {
    if (answeredByFields.includes(props.blocking.code)) return undefined;
    const { document, source_file } = props.detail;
    const spec = resolveBlockingContentSpec({
      blocking: props.blocking,
      entityType: "document",
      nature: document.nature,
      extractData: source_file?.extract_json ?? undefined,
      qualification: document.metadata.qualification,
      amount: document.amount,
    });
    return spec.kind === "generic_form" && spec.config.fields.length > 0 ? spec : undefined;
  };
  const isOneClick = () => {
    const { layout, extra_fields = {} } = props.blocking.resolution_schema ?? {};
    return layout === "choice" && Object.keys(extra_fields).length === 0;
  };
  return (
    <Show when={!isOneClick() && form()}>
      {(spec) => (
        <AnswerForm
          config={spec().config}
          initialValues={spec().initialValues}
          onSubmit={async (answer) => {
            const { id } = props.detail.document;
            const told = await database.resolveBlocking(
              "document",
              id,
              props.blocking.code,
              answer,
            );
            return isMcpError(told) ? mcpErrorText(told) : undefined;
          }}
        />
      )}
    </Show>
  );
}
