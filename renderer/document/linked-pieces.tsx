import { For, type JSX, Show } from "solid-js";
import type { DocumentDetail } from "../../platform/accounting/records/document-detail";
import { natureLabel } from "../../platform/accounting/records/labels";
import type { LinkedPiece, SourceAttachment } from "../../platform/accounting/records/pieces";
import { formatDate } from "../forms/document-values";
import { announce } from "../foundation/window-events";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { TolvoTag } from "../kit/tag/tag";
import type { Tone } from "../kit/tone";
import { formatAmount } from "../tables/amount";

const kinds: Readonly<Record<string, string>> = {
  ATTACHMENT: "Pièce jointe",
  CLEARING: "Apurement",
  REVERSAL: "Contre-passation",
  ADJUSTMENT: "Ajustement",
};

/** Pieces that this one follows from or that follow from it, and the files it was cut out of. */
export function LinkedPieces(props: { readonly detail: DocumentDetail }) {
  const links = () => props.detail.linked_ods;
  const sources = () => props.detail.source_attachments;
  return (
    <>
      <Links title="Pièce parente" pieces={links().parents} />
      <Links title={`Pièces liées (${links().children.length})`} pieces={links().children} />
      <Show when={sources().length > 0}>
        <h4>Pièces sources rattachées ({sources().length})</h4>
        <For each={sources()}>{(source) => <Source source={source} />}</For>
      </Show>
    </>
  );
}

const Links = (props: { readonly title: string; readonly pieces: readonly LinkedPiece[] }) => (
  <Show when={props.pieces.length > 0}>
    <h4>{props.title}</h4>
    <For each={props.pieces}>
      {(piece) => {
        const [word, tone] = decisionOf(piece);
        return (
          <LinkRow
            icon="link"
            title={natureLabel(piece.nature)}
            kind={kinds[piece.kind] ?? piece.kind}
            onOpen={() => announce("tolvo-open-document", { doc_id: piece.id })}
          >
            {[piece.doc_date && formatDate(piece.doc_date), formatAmount(piece.amount ?? "x")]
              .filter(Boolean)
              .join(" · ")}
            <TolvoTag variant={tone}>{word}</TolvoTag>
          </LinkRow>
        );
      }}
    </For>
  </Show>
);

function decisionOf({ stage, decision }: LinkedPiece): readonly [string, Tone] {
  if (stage === "reversed") return ["Contrepassé", "critical"];
  if (decision === "APPROVED") return ["Approuvé", "success"];
  return decision === "REJECTED" ? ["Rejeté", "critical"] : ["En attente", "neutral"];
}

const Source = (props: { readonly source: SourceAttachment }) => (
  <LinkRow
    icon="file-check"
    title={props.source.filename}
    kind={kinds[props.source.kind] ?? props.source.kind}
    onOpen={() => announce("openfile", { path: props.source.storage_url })}
  >
    {props.source.type} · Rattaché le {formatDate(props.source.created_at)}
  </LinkRow>
);

const LinkRow = (props: {
  readonly icon: "link" | "file-check";
  readonly title: string;
  readonly kind: string;
  readonly onOpen: () => void;
  readonly children: JSX.Element;
}) => (
  <button type="button" class="piece-link" onClick={props.onOpen}>
    <OutlineIcon name={props.icon} />
    <span class="piece-leaf-lines">
      <span>{props.title}</span>
      <span>{props.children}</span>
    </span>
    <TolvoTag>{props.kind}</TolvoTag>
    <OutlineIcon name="chevron-right" size={14} />
  </button>
);
