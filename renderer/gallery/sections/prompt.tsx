/*
 * Mounts the real composer several times, each in a prepared situation such as a busy agent,
 * missing models or a long text. An example describes its situation as data: canned answers for
 * the requests, an optional session, and a function that fills the composer once it is ready.
 * Rendering a figure hands its element to the draw function, which opens a composer there and then
 * runs these steps in order. The examples share the sample session id, but each opens its own
 * composer.
 */
import { For } from "solid-js";
import {
  madeModel,
  madeProviders,
  openComposer,
  sonnet,
} from "../../composer/testing/open-composer";
import type { ContextItemInput } from "../../state/prompt/context-items";
import type { Prompt, PromptPart } from "../../state/prompt/parts";
import type { Section } from "../section";
import "./prompt.css";

/**
 * Derived from what openComposer resolves to, so the prepare functions are checked against the
 * real state.
 */
type Composer = Awaited<ReturnType<typeof openComposer>>["state"];

/**
 * The answers and the session are typed by openComposer's own parameters. Without a session, the
 * example opens as a new one.
 */
interface Example extends Pick<Parameters<typeof openComposer>[0], "answers" | "session"> {
  readonly title: string;
  readonly prepare?: (composer: Composer) => void;
}

/**
 * Start and end are zero whatever the length of the content, so they say nothing about where the
 * part stands.
 */
const text = (content: string): PromptPart => ({ type: "text", content, start: 0, end: 0 });
/**
 * Returns a prepare function, for examples that do nothing more than set the prompt.
 */
const write = (prompt: Prompt) => (composer: Composer) => composer.prompt.set(prompt);
/**
 * An answer that stays pending. Used for the provider list, it freezes the example at the point
 * where the models are still unread.
 */
const never = () => new Promise<never>(() => {});
const session = "ses_1";
/**
 * One user message without parts, enough for the session to have a history.
 */
const asked = {
  "session.messages": () => [
    { info: { id: "msg_1", sessionID: session, role: "user", time: { created: 0 } }, parts: [] },
  ],
};

/**
 * Draws a tilted white sheet on a coloured ground and returns it as a data URL, so no image files
 * are needed. The encoding matters: a colour such as #b98a5a contains a "#", which would otherwise
 * start the URL's fragment and cut the drawing off.
 */
function picture(paper: string) {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64"><rect width="64" height="64" fill="${paper}"/><rect x="18" y="8" width="28" height="48" fill="#fff" transform="rotate(6 32 32)"/></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(drawing)}`;
}
const image = (id: string, filename: string, mime: string, paper = ""): PromptPart => ({
  type: "image",
  id,
  filename,
  mime,
  dataUrl: picture(paper),
});

/**
 * With one argument the range covers a single line: lines(118) starts and ends at 118, while
 * lines(12, 20) spans both. The characters stay at 0.
 */
const lines = (startLine: number, endLine = startLine) => ({
  startLine,
  startChar: 0,
  endLine,
  endChar: 0,
});
/**
 * Two files with a comment on some lines, and one attached as a whole.
 */
const context: readonly ContextItemInput[] = [
  {
    type: "file",
    path: "exports/releve-bancaire-octobre-2026.csv",
    selection: lines(118),
    comment: "Ce virement est un apport.",
    commentID: "c1",
  },
  {
    type: "file",
    path: "caisse.csv",
    selection: lines(12, 20),
    comment: "Fermé ces jours-là, congés",
    commentID: "c2",
  },
  { type: "file", path: "pieces/facture-0001.pdf" },
];

const examples: readonly Example[] = [
  { title: "New session" },
  {
    title: "Pills, comments on lines, and what went with an earlier message",
    session,
    // The items go in before the active comment is set, so the comment it names is already there.
    // The id "c1" must stay equal to the commentID of the first item, whose path is used with it.
    prepare({ prompt, comments }) {
      for (const item of context) prompt.context.add(item);
      comments.setActive({ file: context[0]?.path ?? "", id: "c1" });
      prompt.set([
        text("Corrige les lignes commentées de "),
        {
          type: "file",
          path: "releve.csv",
          content: "@releve-bancaire-octobre-2026.csv",
          start: 0,
          end: 0,
        },
        text(", puis demande à "),
        { type: "agent", name: "doc-annotator", content: "@doc-annotator", start: 0, end: 0 },
        text(" de lire les deux tickets."),
        image("1", "IMG_2041.jpg", "image/jpeg", "#b98a5a"),
        image("2", "IMG_2042.jpg", "image/jpeg", "#6d7a80"),
        image("3", "contrat-bail.pdf", "application/pdf"),
      ]);
    },
  },
  {
    title: "The agent works",
    session,
    answers: { ...asked, "session.status": () => ({ [session]: { type: "busy" } }) },
  },
  {
    title: "Models not read yet",
    session,
    answers: { ...asked, "provider.list": never },
  },
  {
    title: "Shell",
    // The command is triggered in the next animation frame, not within the prepare call itself.
    prepare: ({ command }) => requestAnimationFrame(() => command.trigger("prompt.mode.shell")),
  },
  { title: "No model", session, answers: { ...asked, "provider.list": () => madeProviders({}) } },
  {
    title: "Long text, long name",
    session,
    answers: {
      "provider.list": () =>
        madeProviders({
          Mistral: [
            madeModel("large", "Mistral Large 3 Instruct 2026-09 (région Europe de l’Ouest)", {
              variants: { low: {} },
            }),
          ],
          Anthropic: [
            sonnet,
            madeModel("haiku", "Claude Haiku 4.5"),
            madeModel("opus", "Claude Opus 4.5"),
          ],
          OpenAI: [madeModel("gpt", "GPT-5.2")],
        }),
    },
    prepare: write([
      text(
        "Voici ce qui a changé en octobre :\n\nLe magasin de Bénodet a fermé du 19 au 23 pour les congés. Nous avons acheté un pétrin d’occasion à 2\u202f472,00\u00a0€ TTC, payé en deux fois. Nolwenn Le Guellec-Tanguy est passée à 28 heures le 1er octobre, la fiche de paie du cabinet n’en tient pas encore compte.",
      ),
    ]),
  },
];

/**
 * Opens one example in the given element. The order counts: the composer has to exist first, its
 * prompt has to be ready, and only then may prepare write into it.
 */
async function draw(host: HTMLElement, { prepare, answers, session: id }: Example) {
  const { state } = await openComposer({ host, session: id, ...(answers && { answers }) });
  // Started but not awaited, so an answer that never comes can't hold up the steps below. A new
  // session has no id and nothing to sync.
  if (id) void state.sync.session.sync(id);
  await state.prompt.ready().promise;
  prepare?.(state);
}

/**
 * The ref callback receives the element when Solid creates it. As the examples are a constant
 * array, each one is drawn once per visit to the page.
 */
const PromptInputs = () => (
  <div class="gallery-prompts">
    <For each={examples}>
      {(example) => (
        <figure>
          <figcaption class="gallery-note">{example.title}</figcaption>
          <div ref={(host) => void draw(host, example)} />
        </figure>
      )}
    </For>
  </div>
);

export default { title: "Prompt", component: PromptInputs } satisfies Section;
