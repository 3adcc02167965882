/*
 * Shows a review of changed files whose whole state lives in four signals: the diff layout, the
 * open files, the comments and the focused comment. Each value goes down to SessionReview as a
 * prop and comes back through a callback that writes the signal, so a change appears only once its
 * signal is set. Everything stays in memory and starts afresh on each mount.
 */
import { createSignal } from "solid-js";
import { FileComponentProvider } from "../../foundation/file-component";
import type { CommentReference, LineCommentRecord } from "../../state/comments/session";
import { File } from "../../viewers/file/file";
import type { DiffStyle } from "../../viewers/file/worker-pools";
import { SessionReview } from "../../viewers/review/session-review";
import type { Section } from "../section";
import { changedRules, rules } from "./files-data";
import "./files.css";

/**
 * The entries cover different shapes of input: both texts, an empty patch with no texts, an empty
 * before or after, and a photo with neither. The counts are written by hand, so they must follow
 * the texts: "# Marge\n\nPar famille.\n" is three lines, hence 3 additions.
 */
const diffs = [
  {
    file: "consignes-comptables.md",
    before: rules,
    after: changedRules,
    additions: 2,
    deletions: 1,
  },
  {
    file: "exports/2026/novembre/ventes-caisse-novembre-2026.csv",
    patch: "",
    additions: 1284,
    deletions: 0,
    status: "added",
  },
  {
    file: "vues/marge-par-famille.mdx",
    before: "",
    after: "# Marge\n\nPar famille.\n",
    additions: 3,
    deletions: 0,
    status: "added",
  },
  {
    file: "justificatifs/photos/ticket-carburant-2026-11-18.jpg",
    additions: 0,
    deletions: 0,
    status: "modified",
  },
  {
    file: "exports/2025/decembre/ventes-caisse-decembre-2025-provisoire-avant-correction-du-ticket-Z.csv",
    before: "a;b\n",
    after: "",
    additions: 0,
    deletions: 1,
    status: "deleted",
  },
];

function Review() {
  const [style, setStyle] = createSignal<DiffStyle>("split");
  // Files are identified by their full path, so these strings must equal a file value in diffs.
  // Two of the five start open.
  const [open, setOpen] = createSignal<readonly string[]>([
    "consignes-comptables.md",
    "exports/2026/novembre/ventes-caisse-novembre-2026.csv",
  ]);
  const [focused, setFocused] = createSignal<CommentReference | null>(null);
  const [comments, setComments] = createSignal<LineCommentRecord[]>([
    {
      id: "1",
      time: 1,
      file: "consignes-comptables.md",
      selection: { start: 5, end: 5, side: "additions" },
      comment: "Oui, depuis la facture d’octobre.",
    },
  ]);
  return (
    <FileComponentProvider component={File}>
      <div class="files-pane" style={{ height: "760px" }}>
        <SessionReview
          diffs={diffs}
          diffStyle={style()}
          onDiffStyleChange={setStyle}
          open={open()}
          onOpenChange={setOpen}
          comments={comments()}
          focusedComment={focused()}
          onFocusedCommentChange={setFocused}
          onLineComment={(comment) => {
            // The id is made once because both the stored record and the focus need it; two
            // separate ids would leave the focus pointing at no comment.
            const id = crypto.randomUUID();
            // A new array is needed, since a signal given the same array back would not notify.
            // The id and time come after the spread, so they win over fields of the same name.
            setComments([...comments(), { ...comment, id, time: Date.now() }]);
            setFocused({ file: comment.file, id });
          }}
          onLineCommentUpdate={({ id, comment }) =>
            setComments(comments().map((one) => (one.id === id ? { ...one, comment } : one)))
          }
          onLineCommentDelete={({ id }) => setComments(comments().filter((one) => one.id !== id))}
          lineCommentActions={{
            moreLabel: "Plus d’options",
            editLabel: "Modifier",
            deleteLabel: "Supprimer",
            saveLabel: "Enregistrer",
          }}
          lineCommentMention={{ items: async (query) => [`exports/${query}.csv`, "vues/"] }}
          onViewFile={() => {}}
        />
      </div>
    </FileComponentProvider>
  );
}

export default { title: "Review of changes", component: Review } satisfies Section;
