/*
 * Mounts the message timeline on made-up conversations: finished turns, an agent at work, and a
 * sub-agent's session whose provider fails. Short descriptions of turns go through conversationOf,
 * which numbers messages and parts and links replies to their question. Each scene then opens a
 * session page of its own in its host element, with the conversation, the sessions and a made
 * answer for the session status. That page is closed when the section goes.
 */
import { onCleanup, onMount } from "solid-js";
import type { AssistantMessage, MessageError, Part } from "../../../platform/agent-server/client";
import { MessageTimeline } from "../../timeline/message-timeline";
import { createTimelineScroll } from "../../timeline/scroll/timeline-scroll";
import { madeSession, openSessionPage } from "../../timeline/testing/session-page";
import type { Section } from "../section";
import {
  answer,
  attachment,
  question,
  reasoning,
  runningCall,
  text,
  vat,
} from "./conversation-data";
import "./timeline.css";

const sessionID = question.sessionID;
/**
 * Has no completed time, which is how an answer still being written is told from a finished one.
 */
const time = { created: question.time.created };

interface MadeTurn {
  readonly asked: string;
  readonly attached?: readonly Part[];
  readonly answers?: readonly { readonly parts: readonly Part[]; readonly error?: MessageError }[];
  readonly diffs?: readonly [file: string, additions: number, deletions: number][];
  readonly isOpen?: boolean;
}

/** Messages as a server tells them, from what is said in each turn. */
function conversationOf(turns: readonly MadeTurn[]) {
  const part: Record<string, Part[]> = {};
  const messages = turns.flatMap(
    ({ asked, attached = [], answers = [], diffs = [], isOpen }, turn) => {
      const id = `msg_${turn}`;
      // Overwrites whatever id and message id the part came with, so the made data may leave them
      // empty. The session id is not touched and has to be right already.
      const place = (messageID: string, each: Part, index: number) => ({
        ...each,
        id: `prt_${messageID}_${index}`,
        messageID,
      });
      // The index runs on from the text to the attachments: in turn 0 the question is prt_msg_0_0
      // and the first file prt_msg_0_1. An empty question adds no text part, so a turn can hold an
      // attached part alone.
      part[id] = [...(asked ? [text(id, asked)] : []), ...attached].map((each, index) =>
        place(id, each, index),
      );
      const replies = answers.map(({ parts, error }, index): AssistantMessage => {
        const own = `${id}_${index}`;
        part[own] = parts.map((each, at) => place(own, each, at));
        const isLast = index === answers.length - 1;
        // Only the last answer of an open turn lacks its completion; any other ended 42 seconds
        // after the start.
        return {
          ...answer,
          id: own,
          parentID: id,
          time: isOpen && isLast ? time : { ...time, completed: time.created + 42_000 },
          ...(error && { error }),
        };
      });
      // The counts come from the turn and aren't measured in the patch, which is the same small
      // change for each file.
      const summary = {
        diffs: diffs.map(([file, additions, deletions]) => ({
          file,
          additions,
          deletions,
          patch: `--- a/${file}\n+++ b/${file}\n@@ -1,2 +1,2 @@\n # Octobre\n-Ancien\n+Nouveau\n`,
          status: "modified" as const,
        })),
      };
      return [{ ...question, id, ...(diffs.length > 0 && { summary }) }, ...replies];
    },
  );
  return { messages, part, questions: messages.filter((message) => message.role === "user") };
}

/**
 * The remark travels in the metadata, while the text stays empty and is marked synthetic. Both
 * line numbers are the same for a remark on a single line, as with 118.
 */
const comment = (path: string, startLine: number, endLine: number, words: string): Part => ({
  ...text("", ""),
  type: "text",
  text: "",
  synthetic: true,
  metadata: {
    ferrolinComment: {
      path,
      comment: words,
      selection: { startLine, endLine, startChar: 0, endChar: 0 },
    },
  },
});

const finished = conversationOf([
  {
    asked:
      "Prépare la TVA d’octobre. J’ai ajouté les tickets Z de Bénodet et la facture du meunier, le pétrin est déjà payé.",
    attached: [
      attachment("tickets-z-benodet-octobre-2026.pdf", "application/pdf"),
      attachment("moulin-de-pont-aven-2026-1043.pdf", "application/pdf"),
    ],
    answers: [{ parts: [text("", vat)] }],
    diffs: [
      ["exports/2026/grand-livre-octobre-2026.csv", 412, 0],
      ["notes/rapprochement-octobre.md", 38, 6],
    ],
  },
  {
    asked: "Corrige ces lignes.",
    attached: [
      comment("pieces/releve-octobre.csv", 118, 118, "Ce virement est un apport, pas une vente."),
      comment("pieces/caisse.csv", 12, 20, "Fermé ces jours-là."),
    ],
    answers: [
      {
        parts: [
          text("", "Le virement passe en compte courant d’associé. Je relis la facture du four"),
        ],
        error: { name: "MessageAbortedError", data: { message: "" } },
      },
      { parts: [text("", "Repris : la facture est de 2 340,00 € TTC, dont 390,00 € de TVA.")] },
    ],
  },
  {
    asked: "Et les viennoiseries ?",
    answers: [
      {
        parts: [],
        error: {
          name: "APIError",
          data: {
            message:
              'Error: {"error":{"type":"authentication_error","message":"la clé du fournisseur n’est plus valable. Connectez-vous de nouveau dans les réglages, puis renvoyez votre message."}}',
          },
        },
      },
    ],
  },
]);

const compaction: Part = { id: "", messageID: "", sessionID, type: "compaction" };
/**
 * The first turn has neither words nor answers, just the compaction. In the second, the task's
 * state replaces that of runningCall as a whole, so its input has to be given again.
 */
const atWork = conversationOf([
  { asked: "", attached: [compaction] },
  {
    asked: "Prépare la TVA d’octobre. J’ai ajouté les tickets Z de Bénodet.",
    answers: [
      {
        parts: [
          reasoning(
            "**Taux de TVA de la consommation sur place**\n\nDix pour cent, sauf l’alcool.",
          ),
          text(
            "",
            "Je commence par les tickets Z. Les 31 jours sont là ; celui du samedi 17 octobre est illisible, je reprends le total de la remise de carte.",
          ),
          {
            ...runningCall("task", {
              subagent_type: "doc-annotator",
              description: "Lecture de moulin-de-pont-aven-2026-1043.pdf",
            }),
            state: {
              status: "running",
              input: {
                subagent_type: "doc-annotator",
                description: "Lecture de moulin-de-pont-aven-2026-1043.pdf",
              },
              metadata: { background: true, sessionId: "ses_child" },
              time: { start: time.created },
            },
          },
        ],
      },
    ],
    isOpen: true,
  },
]);

const session = madeSession({ id: sessionID });
const parent = madeSession({ id: "ses_parent" });
/**
 * Takes the id of the conversation's session, since the compaction part and the status belong to
 * that one; the parent link and the title set it apart.
 */
const child = madeSession({
  id: sessionID,
  parentID: parent.id,
  title: "Lecture de facture-entretien-four-a-sole-electrique.pdf (@doc-annotator subagent)",
});

/**
 * The retry moment is fixed when the module loads, so its 12 seconds count from there and not from
 * the scene's mounting. Without a status, the made answer is an empty record.
 */
const scenes = [
  { name: "Finished turns", conversation: finished, status: undefined, sessions: [session] },
  {
    name: "The agent works",
    conversation: atWork,
    status: { type: "busy" },
    sessions: [session],
  },
  {
    name: "In a sub-agent’s session, while the provider fails",
    conversation: atWork,
    status: {
      type: "retry",
      attempt: 3,
      next: Date.now() + 12_000,
      message:
        "The service is overloaded. Please retry your request after a short wait; your organisation has reached its limit.",
    },
    sessions: [child, parent],
  },
];

function Scene(props: (typeof scenes)[number]) {
  let host: HTMLDivElement | undefined;
  onMount(() => {
    if (!host) return;
    const { conversation, sessions, status } = props;
    const opened = openSessionPage(
      {
        host,
        conversation,
        sessions,
        answers: { "session.status": () => (status ? { [sessionID]: status } : {}) },
      },
      () => (
        <MessageTimeline
          userMessages={conversation.questions}
          scroll={createTimelineScroll()}
          actions={{ revert: () => {} }}
        />
      ),
    );
    // Opening takes time, so closing is chained to its promise: a section left early still closes
    // its page once that has opened.
    onCleanup(() => void opened.then(({ close }) => close()));
  });
  return (
    <figure>
      <figcaption>{props.name}</figcaption>
      <div ref={host} class="timeline-scene" />
    </figure>
  );
}

/**
 * Scene is called as a plain function with fixed objects, so its props never change and may be
 * destructured.
 */
const Timeline = () => <div class="timeline-scenes">{scenes.map(Scene)}</div>;

export default { title: "Timeline", component: Timeline } satisfies Section;
