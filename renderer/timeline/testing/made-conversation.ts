/*
 * Builds a conversation from three questions and three answers taken in rotation, in the message
 * and part shapes of the agent server. Nothing in it is random and times count from one fixed
 * local moment, so equal arguments give equal data within a time zone. Messages come in pairs, a
 * question and the answer whose `parentID` names it, and each has a single text part filed under
 * its message id.
 */
import type { AssistantMessage, Part, UserMessage } from "../../../platform/agent-server/client";

const model = { providerID: "anthropic", modelID: "claude-sonnet-4-5" };
/**
 * Months count from 0, so 10 is November.
 */
const started = new Date(2026, 10, 3, 9, 12).getTime();

const questions = [
  "Prépare la TVA d’octobre.",
  "Le pétrin est déjà payé, par carte le 12. J’ai ajouté la facture du meunier et les tickets Z de Bénodet : vérifie que rien ne manque avant la déclaration.",
  "Pourquoi le pétrin est-il à part ?",
];

const answers = [
  "Parce qu’il sert plusieurs années. Son prix, 2 060,00 € HT, va à l’actif et s’amortit ; sa TVA se déduit en une fois, sur une ligne à part de la déclaration.",
  `La TVA d’octobre est prête : **1 172 € à payer avant le 21 novembre**.

| TVA d’octobre 2026 | Base HT | TVA |
|---|---:|---:|
| Pains et pâtisseries à emporter, 5,5 % | 38 412,73 | 2 112,70 |
| Consommation sur place, 10 % | 6 284,09 | 628,41 |
| Déductible sur achats et services | | -1 386,24 |
| **À payer** | | **1 172,37** |`,
  `Deux points restent ouverts :

- La facture du Moulin de Pont-Aven (1 284,60 €) n’a pas encore de règlement en banque.
- Le ticket Z du samedi 17 octobre est illisible. J’ai repris le total de la remise de carte.

Je peux relancer le meunier, ou attendre le relevé de novembre.`,
];

/** Ids that sort as the messages follow each other, older ones first. */
const idOf = (kind: string, index: number) => `${kind}_${String(index + 5_000_000)}`;

const textPart = (sessionID: string, messageID: string, text: string): Part => ({
  id: `prt_${messageID}`,
  messageID,
  sessionID,
  type: "text",
  text,
});

/** A conversation with so many messages; a lower first number makes an older one. */
export function madeConversation(count: number, from = 0, sessionID = "ses") {
  const messages: (UserMessage | AssistantMessage)[] = [];
  const part: Record<string, Part[]> = {};
  // Each round makes a whole pair, so an odd `count` is rounded up: 3 from 0 runs for 0 and 2 and
  // gives four messages. `from` has to be even, since half the index picks the texts.
  for (let index = from; index < from + count; index += 2) {
    const turn = index / 2;
    // Index 2 gives `msg_5000002` and `msg_5000003`. The ids keep seven digits up to index
    // 4,999,999, so sorting them as text is sorting them by number.
    const [question, answer] = [idOf("msg", index), idOf("msg", index + 1)];
    // Turns start two minutes apart and an answer takes 42 seconds, so no turn overlaps the next.
    const created = started + index * 60_000;
    const place = { sessionID, agent: "comptable" };
    messages.push(
      { ...place, id: question, role: "user", model, time: { created } },
      {
        ...place,
        id: answer,
        role: "assistant",
        parentID: question,
        ...model,
        time: { created, completed: created + 42_000 },
        cost: 0.04,
        tokens: { input: 9_000, output: 400, reasoning: 0, cache: { read: 0, write: 0 } },
      },
    );
    part[question] = [textPart(sessionID, question, questions[turn % questions.length] ?? "")];
    // The number tells answers apart whose text repeats: turns 1 and 4 both take the second text.
    part[answer] = [textPart(sessionID, answer, `${turn}. ${answers[turn % answers.length]}`)];
  }
  return { messages, part, questions: messages.filter((message) => message.role === "user") };
}
