/*
 * Supplies the fixed messages, message parts and long texts of a sample conversation about VAT.
 * The messages share one session and one start time, and the later assistant messages are copies
 * of answer with a few fields replaced. Parts are made through place, which numbers them from a
 * shared counter and ties them to a message; runningCall and failedCall start from call and swap
 * its state.
 */
import type {
  AssistantMessage,
  Part,
  ToolPart,
  ToolState,
  UserMessage,
} from "../../../platform/agent-server/client";

/**
 * Months count from zero, so 10 is November: 3 November 2026 at 9:12 local time, in milliseconds.
 */
const started = new Date(2026, 10, 3, 9, 12).getTime();
const session = "ses_tva";

export const question: UserMessage = {
  id: "msg_question",
  sessionID: session,
  role: "user",
  agent: "comptable",
  time: { created: started },
  model: { providerID: "anthropic", modelID: "claude-sonnet-4-5" },
};

/**
 * Linked to the question through parentID. It is completed 42 seconds after the start.
 */
export const answer: AssistantMessage = {
  id: "msg_answer",
  sessionID: session,
  role: "assistant",
  parentID: question.id,
  agent: "comptable",
  providerID: "anthropic",
  modelID: "claude-sonnet-4-5",
  time: { created: started, completed: started + 42_000 },
  cost: 0,
  tokens: { input: 0, output: 0, reasoning: 0, cache: { read: 0, write: 0 } },
};

/**
 * The new time replaces the whole object from answer, so completed is gone and the message counts
 * as unfinished.
 */
export const running: AssistantMessage = {
  ...answer,
  id: "msg_running",
  time: { created: started },
};

/**
 * Ends after 8 seconds with an error, which sets it apart from an answer that ran to its end.
 */
export const interrupted: AssistantMessage = {
  ...answer,
  id: "msg_interrupted",
  time: { created: started, completed: started + 8_000 },
  error: { name: "MessageAbortedError", data: { message: "Interrompu" } },
};

/**
 * Shared by all builders, so every part gets its own id. At load, compaction takes prt_1 and
 * mentions take prt_2 and prt_3; builders called while rendering go on from there, so do not rely
 * on a particular id later on.
 */
let count = 0;
const place = (messageID: string) => {
  count++;
  return { id: `prt_${count}`, messageID, sessionID: session };
};

export const text = (messageID: string, content: string): Part => ({
  ...place(messageID),
  type: "text",
  text: content,
});

export const reasoning = (content: string): Part => ({
  ...place(answer.id),
  type: "reasoning",
  text: content,
});

/**
 * Without a url, the file gets an empty data URL of its own type, such as "data:application/pdf,".
 */
export const attachment = (filename: string, mime: string, url = `data:${mime},`): Part => ({
  ...place(question.id),
  type: "file",
  mime,
  url,
  filename,
});

export const compaction: Part = { ...place(question.id), type: "compaction" };

/**
 * Any fields of a completed state, all optional, so that a caller gives just what differs from the
 * defaults.
 */
type Outcome = Partial<Extract<ToolState, { status: "completed" }>>;

/**
 * The spread of done comes last and wins over the defaults, one whole field at a time: a given
 * metadata replaces the empty one. The tool name doubles as toolCallId, so two calls of one tool
 * share it and differ by part id.
 */
export const call = (
  tool: string,
  input: Record<string, unknown>,
  done: Outcome = {},
): ToolPart => ({
  ...place(answer.id),
  type: "tool",
  tool,
  toolCallId: tool,
  state: {
    status: "completed",
    input,
    output: "",
    metadata: {},
    time: { start: started, end: started + 1_000 },
    ...done,
  },
});

/**
 * Replaces the state as a whole, so no output or end time is left over from the completed one.
 */
export const runningCall = (tool: string, input: Record<string, unknown>): ToolPart => ({
  ...call(tool, input),
  state: { status: "running", input, time: { start: started } },
});

export const failedCall = (tool: string, error: string): ToolPart => ({
  ...call(tool, {}),
  state: { status: "error", input: {}, error, time: { start: started, end: started + 1_000 } },
});

export const prompt =
  "Corrige les lignes de @releve-octobre.csv et demande à @doc-annotator de relire la facture du four. Le montant est de 2 340,00 € TTC.";

const rangeOf = (value: string) => {
  const start = prompt.indexOf(value);
  return { value, start, end: start + value.length };
};

/**
 * A file keeps its range under source.text, next to its path, while an agent has the range as its
 * source.
 */
export const mentions: Part[] = [
  {
    ...place(question.id),
    type: "file",
    mime: "text/plain",
    url: "file:///pieces/releve-octobre.csv",
    source: { type: "file", path: "releve-octobre.csv", text: rangeOf("@releve-octobre.csv") },
  },
  {
    ...place(question.id),
    type: "agent",
    name: "doc-annotator",
    source: rangeOf("@doc-annotator"),
  },
];

/** A receipt as a phone sees it. */
export const receipt = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 600 800" width="600" height="800"><rect width="600" height="800" fill="#5d6b73"/><g transform="rotate(6 300 400)"><rect x="170" y="90" width="260" height="620" fill="#f6f4ee"/><g fill="#8a8a86"><rect x="200" y="130" width="200" height="18"/><rect x="200" y="180" width="150" height="12"/><rect x="200" y="210" width="180" height="12"/><rect x="200" y="240" width="120" height="12"/><rect x="200" y="270" width="170" height="12"/><rect x="200" y="330" width="200" height="22"/></g></g></svg>',
)}`;

/**
 * The figures agree: 2112.70 + 628.41 + 229.50 - 1386.24 - 412.00 = 1172.37, rounded to 1,172 in
 * the first line. Change them together.
 */
export const vat = `La TVA d’octobre est prête : **1 172 € à payer avant le 21 novembre**.

| TVA d’octobre 2026 | Base HT | TVA |
|---|---:|---:|
| Pains et pâtisseries à emporter, 5,5 % | 38 412,73 | 2 112,70 |
| Consommation sur place, 10 % | 6 284,09 | 628,41 |
| Boissons alcoolisées et épicerie, 20 % | 1 147,50 | 229,50 |
| Déductible sur achats et services | | -1 386,24 |
| Déductible sur immobilisations (pétrin) | 2 060,00 | -412,00 |
| **À payer** | | **1 172,37** |

Deux points restent ouverts :

- La [facture n° 2026-1043 du Moulin de Pont-Aven](/pieces/moulin-de-pont-aven 2026-1043.pdf) (1 284,60 €) n’a pas encore de règlement en banque.
- Le ticket Z du samedi 17 octobre est illisible. J’ai repris le total de la remise de carte, 1 906,35 €.`;

/**
 * Backslashes are doubled and backticks escaped because this is a template literal; the Markdown
 * itself gets \frac and plain backticks.
 */
export const everything = `## Charges à vérifier

1. Loyer du magasin, \`613200\`
2. Entretien du four, \`615500\`
   - pièces : 180,00 €
   - main-d’œuvre : 1 770,00 €

| Fournisseur | Date | Échéance | HT | TVA | TTC | Réglé | Reste dû |
|---|---|---|---|---|---|---|---|
| Établissements Guillou et Fils, Quimperlé | 14/10/2026 | 13/11/2026 | 1 950,00 | 390,00 | 2 340,00 | 1 000,00 | 1 340,00 |
| SCI du Port | 01/10/2026 | 05/10/2026 | 1 850,00 | 370,00 | 2 220,00 | 2 220,00 | 0,00 |

> Article 293 B du CGI : TVA non applicable.

La quote-part se calcule ainsi : $q = \\frac{jours}{365}$, soit

$$
2\\,340 \\times \\frac{31}{365} = 198{,}74
$$

Requête utilisée, voir \`https://www.impots.gouv.fr\` :

\`\`\`sql
-- Reste dû par fournisseur
select third_party, sum(total - settled) as "Reste dû"
from v_open_doc_balance
where due_date < '2026-11-01'
group by third_party;
\`\`\`

- [x] Factures d’octobre
- [ ] Relance du Moulin de Pont-Aven`;

export const viewBefore = "# Trésorerie\n\n<Metric source={solde} />\n\nFin\n";
/**
 * One line changed and one added against viewBefore, so a diff counts 2 additions and 1 deletion.
 * The edit call that shows this pair states those counts by hand.
 */
export const viewAfter =
  '# Trésorerie\n\n<Metric source={solde} format="eur" />\n<Chart source={mois} />\n\nFin\n';
