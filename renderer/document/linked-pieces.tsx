/*
 * Lists what a piece is tied to, in up to three cards: its parents, its children and the source
 * files attached to it. A click changes nothing here; it announces a window event with the id of
 * the piece or the path of the file, and opening is left to whoever listens. Pieces and files
 * share the same row, LinkRow, and the same words for the kind of tie.
 */
import { For, type JSX, type ParentProps, Show } from "solid-js";
import type { DocumentDetail } from "../../platform/accounting/records/document-detail";
import { natureLabel } from "../../platform/accounting/records/labels";
import type { LinkedPiece, SourceAttachment } from "../../platform/accounting/records/pieces";
import { formatDate } from "../forms/document-values";
import { announce } from "../foundation/window-events";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { SectionCard, SectionHeader } from "../kit/section/section";
import { TolvoTag } from "../kit/tag/tag";
import type { Tone } from "../kit/tone";
import { formatAmount } from "../tables/amount";

/**
 * Serves pieces and source files alike. A kind that has no entry is shown by its code, so a new
 * one appears untranslated but isn't lost.
 */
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
  // Links leaves out its card when its list is empty, so the first two need no condition. Card has
  // no such check, so the sources bring their own.
  return (
    <>
      <Links title="Pièce parente" pieces={links().parents} />
      <Links title={`Pièces liées (${links().children.length})`} pieces={links().children} />
      <Show when={sources().length > 0}>
        <Card title={`Pièces sources rattachées (${sources().length})`}>
          <For each={sources()}>{(source) => <Source source={source} />}</For>
        </Card>
      </Show>
    </>
  );
}

const Links = (props: { readonly title: string; readonly pieces: readonly LinkedPiece[] }) => (
  <Show when={props.pieces.length > 0}>
    <Card title={props.title}>
      <For each={props.pieces}>
        {(piece) => {
          // Worked out once for each piece object. For keeps a row as long as the object is the
          // same, so a new decision shows when the list brings a new object, not when the old one
          // is altered.
          const [word, tone] = decisionOf(piece);
          return (
            <LinkRow
              icon="link"
              title={natureLabel(piece.nature)}
              kind={kinds[piece.kind] ?? piece.kind}
              onOpen={() => announce("tolvo-open-document", { doc_id: piece.id })}
            >
              <span>{piece.doc_date && formatDate(piece.doc_date)}</span>
              <span>{piece.amount !== null && formatAmount(piece.amount)}</span>
              <TolvoTag variant={tone}>{word}</TolvoTag>
            </LinkRow>
          );
        }}
      </For>
    </Card>
  </Show>
);

const Card = (props: ParentProps<{ readonly title: string }>) => (
  <SectionCard fullWidth>
    <SectionHeader>{props.title}</SectionHeader>
    {props.children}
  </SectionCard>
);

/**
 * The reversal is looked at first because the decision can stay APPROVED after it: stage
 * "reversed" with "APPROVED" gives Contrepassé, not Approuvé. A decision that is neither APPROVED
 * nor REJECTED counts as waiting.
 */
function decisionOf({ stage, decision }: LinkedPiece): readonly [string, Tone] {
  if (stage === "reversed") return ["Contrepassé", "critical"];
  if (decision === "APPROVED") return ["Approuvé", "success"];
  return decision === "REJECTED" ? ["Rejeté", "critical"] : ["En attente", "neutral"];
}

/**
 * Files are opened by their storage path and with another event than pieces, which are opened by
 * id.
 */
const Source = (props: { readonly source: SourceAttachment }) => (
  <LinkRow
    icon="file-check"
    title={props.source.filename}
    kind={kinds[props.source.kind] ?? props.source.kind}
    onOpen={() => announce("openfile", { path: props.source.storage_url })}
  >
    <span>{props.source.type}</span>
    <span>Rattaché le {formatDate(props.source.created_at)}</span>
  </LinkRow>
);

/**
 * The whole row is one button. What is passed as children therefore has to be plain text or spans;
 * a link or a button inside would be invalid HTML.
 */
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
      <span>
        <span>{props.title}</span>
        <TolvoTag>{props.kind}</TolvoTag>
      </span>
      <span>{props.children}</span>
    </span>
    <OutlineIcon name="chevron-right" size={14} />
  </button>
);
