/*
 * Renders the sample conversation in three columns: whole exchanges, then single parts and tool
 * calls, then a text that grows as if a model were writing it. Page sets up the Markdown, file,
 * data and router contexts around Conversation, so the message components run without a server
 * behind them. Most samples go through Answer, which fixes one part and pairs it with a message.
 * The long-lived call samples are built once when the module loads, the others during rendering.
 */
import { MemoryRouter, Route } from "@solidjs/router";
import { createSignal, For, onCleanup, type ParentProps, untrack } from "solid-js";
import type {
  Message as MessageInfo,
  Part as PartInfo,
} from "../../../platform/agent-server/client";
import { FileComponentProvider } from "../../foundation/file-component";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { DataProvider } from "../../message/data";
import { ContextToolGroup, TolvoMcpToolGroup } from "../../message/grouping/tool-groups";
import { PacedMarkdown } from "../../message/markdown/paced-markdown";
import { MessageDivider } from "../../message/parts/divider";
import { Part } from "../../message/parts/part";
import { Message } from "../../message/user-message/message";
import { openStore } from "../../sync/testing/open-store";
import { File } from "../../viewers/file/file";
import { MarkedProvider } from "../../viewers/markdown/context";
import type { Section } from "../section";
import {
  answer,
  attachment,
  call,
  compaction,
  everything,
  failedCall,
  interrupted,
  mentions,
  prompt,
  question,
  reasoning,
  receipt,
  running,
  runningCall,
  text,
  vat,
  viewAfter,
  viewBefore,
} from "./conversation-data";
import "./conversation.css";

/**
 * The key equals the modelID of the sample messages, so the model’s display name can be looked up
 * from them.
 */
const models = { "claude-sonnet-4-5": { name: "Claude Sonnet 4.5" } };
/**
 * Fills in just the agents and providers and casts the rest away, so the compiler will not notice
 * if a component starts to need another field of the store. The provider id matches the providerID
 * of the messages.
 */
const { store } = openStore({
  agent: [],
  provider: { all: new Map([["anthropic", { id: "anthropic", models }]]) },
} as unknown as Parameters<typeof openStore>[0]).target;

const Note = (props: ParentProps) => <p class="gallery-note">{props.children}</p>;

/**
 * Callers often write a builder call right in the part attribute, and Solid turns that into a
 * getter that runs the builder at each reading. Reading it once keeps the part and the id passed
 * with it the same, for example prt_9 for both instead of prt_9 and prt_10. The price is that a
 * later change of the property is not followed.
 */
function Answer(props: { part: PartInfo; message?: MessageInfo; open?: boolean }) {
  // Each reading of the property would make another part.
  const part = untrack(() => props.part);
  // Without a message the part is shown as belonging to the finished answer; the interrupted and
  // running samples pass their own. The part names itself as the one that gets the copy control.
  return (
    <Part
      part={part}
      message={props.message ?? answer}
      showAssistantCopyPartID={part.id}
      defaultOpen={props.open}
    />
  );
}

/** Writes an answer again and again, as it comes from a model. */
function Written() {
  // Number of characters shown so far. It runs on past the end of the text, which does no harm as
  // slice stops at the end.
  const [length, setLength] = createSignal(0);
  // Three characters every 16 ms, so about 190 a second. The timer keeps going once the text is
  // complete, which is why setting the length to 0 is enough to start again.
  const timer = setInterval(() => setLength((end) => end + 3), 16);
  // Stops the timer when the section is left; otherwise it would go on setting a signal that
  // nobody shows.
  onCleanup(() => clearInterval(timer));
  const whole = `${vat}\n\n${everything}`;
  // Each tick passes a longer beginning of the same text. The slice may cut through a table, a
  // link or a formula, so the Markdown is seen half written as well. Streaming turns false once
  // the length reaches that of the whole text.
  return (
    <>
      <TolvoButton onClick={() => setLength(0)}>Écrire de nouveau</TolvoButton>
      <PacedMarkdown text={whole.slice(0, length())} streaming={length() < whole.length} />
    </>
  );
}

/**
 * Built outside the component so that the parts keep their ids across renderings. The first one is
 * used twice: in the finished group and, alone, in the busy group.
 */
const reads = [
  call("read", { filePath: "/boulangerie/pieces/releve-octobre.csv", limit: 200 }),
  call("read", { filePath: "/boulangerie/pieces/caisse.csv" }),
  call("grep", { path: "/boulangerie/notes/", pattern: "pétrin" }),
];

/**
 * The first call carries a label in its metadata and the second has none, so the group is seen
 * with both.
 */
const bookings = [
  call("document_action", {}, { metadata: { presentation: { label: "Facture enregistrée" } } }),
  call("period_action", {}),
];

function Conversation() {
  // The revert action resolves after two seconds, long enough to see its waiting state. The
  // interrupted text names its own message id and also passes that message, since both have to
  // agree. In the list of calls, the bash output holds terminal colour codes around 128, and the
  // patch covers an added, a deleted and an updated file. Each call in that list is rendered with
  // open set.
  return (
    <div class="conversation-columns">
      <div class="conversation-column">
        <Note>Question with files, then the answer</Note>
        <Message
          message={question}
          parts={[
            attachment("tickets-z-benodet-octobre-2026.pdf", "application/pdf"),
            attachment("moulin-de-pont-aven-2026-1043.pdf", "application/pdf"),
            text(
              question.id,
              "Prépare la TVA d’octobre. J’ai ajouté les tickets Z de Bénodet et la facture du meunier, le pétrin est déjà payé.",
            ),
          ]}
          actions={{ revert: () => new Promise((done) => setTimeout(done, 2_000)) }}
        />
        <Answer part={text(answer.id, vat)} />

        <Note>Picture, long file name, references</Note>
        <Message
          message={question}
          parts={[
            attachment("ticket.jpg", "image/jpeg", receipt),
            attachment(
              "facture-entretien-four-a-sole-electrique-etablissements-guillou.pdf",
              "application/pdf",
            ),
            text(question.id, prompt),
            ...mentions,
          ]}
        />

        <Note>Reasoning</Note>
        <Answer
          part={reasoning(
            "**Apport ou vente**\n\nLe virement de 5 000,00 € du 12 octobre vient du compte personnel de Mme Kerouédan. Le compte 455 convient, sans TVA.",
          )}
        />

        <Note>Interrupted, and summed up</Note>
        <Answer
          part={text(
            interrupted.id,
            "Le virement passe en compte courant d’associé. Je relis la facture du four",
          )}
          message={interrupted}
        />
        <MessageDivider label="Interrompu" />
        <Answer part={compaction} />

        <Note>Work in the background</Note>
        <Answer
          message={running}
          part={runningCall("task", {
            subagent_type: "doc-annotator",
            description: "Lecture de moulin-de-pont-aven-2026-1043.pdf",
          })}
        />
      </div>

      <div class="conversation-column">
        <Note>All that a text can hold</Note>
        <Answer part={text(answer.id, everything)} />

        <Note>Runs of calls</Note>
        <ContextToolGroup parts={reads} />
        <ContextToolGroup parts={reads.slice(0, 1)} busy />
        <TolvoMcpToolGroup parts={bookings} />

        <Note>Single calls</Note>
        <For
          each={[
            runningCall("webfetch", { url: "https://www.impots.gouv.fr" }),
            call("webfetch", { url: "https://www.impots.gouv.fr/professionnel" }),
            call(
              "websearch",
              { query: "taux de TVA viennoiserie" },
              { output: "https://bofip.impots.gouv.fr (BOFiP), https://www.service-public.fr." },
            ),
            call(
              "bash",
              { command: "ls pieces | wc -l", description: "Compte les pièces" },
              { output: "\u001b[32m128\u001b[0m\n" },
            ),
            call(
              "question",
              { questions: [{ question: "Le pétrin est-il déjà payé ?" }] },
              { metadata: { answers: [["Oui, par carte"]] } },
            ),
            call("skill", { name: "relances" }),
            call(
              "edit",
              { filePath: "/boulangerie/views/tresorerie.mdx" },
              {
                metadata: {
                  filediff: {
                    file: "views/tresorerie.mdx",
                    before: viewBefore,
                    after: viewAfter,
                    additions: 2,
                    deletions: 1,
                  },
                },
              },
            ),
            call("write", { filePath: "/boulangerie/notes/tva.md", content: "# TVA\n\n1 172 €\n" }),
            call(
              "apply_patch",
              {},
              {
                metadata: {
                  files: [
                    {
                      filePath: "notes/a.md",
                      type: "add",
                      before: "",
                      after: "Nouveau\n",
                      additions: 1,
                    },
                    {
                      filePath: "notes/b.md",
                      type: "delete",
                      before: "Ancien\n",
                      after: "",
                      deletions: 1,
                    },
                    {
                      filePath: "notes/c.md",
                      type: "update",
                      before: "1\n",
                      after: "2\n",
                      additions: 1,
                      deletions: 1,
                    },
                  ],
                },
              },
            ),
            failedCall("read", "Error: read File not found: /pieces/caisse.csv"),
            failedCall("question", "The user dismissed this question"),
          ]}
        >
          {(part) => <Answer part={part} open />}
        </For>
      </div>

      <div class="conversation-column">
        <Note>While it is written</Note>
        <Written />
      </div>
    </div>
  );
}

function Page() {
  // The providers enclose the router, so whatever the route renders can reach all of them.
  // MemoryRouter keeps the location in memory and leaves the window’s address alone, and the path
  // "*" matches any location, so following an inner link still shows the conversation.
  return (
    <MarkedProvider>
      <FileComponentProvider component={File}>
        <DataProvider data={store} directory="/boulangerie">
          <MemoryRouter>
            <Route path="*" component={Conversation} />
          </MemoryRouter>
        </DataProvider>
      </FileComponentProvider>
    </MarkedProvider>
  );
}

export default { title: "Conversation", component: Page } satisfies Section;
