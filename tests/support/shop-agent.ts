/*
 * Answers requests to the print shop's agent by rules: a phrase in the prompt picks a task, and
 * any other request goes to the reader that was passed in. A task gets the parsed results of its
 * earlier calls and tells from their number and order what comes next, since nothing is remembered
 * between turns. It returns either further tool calls or a sentence, which ends the task. Results
 * must therefore arrive in the order of the calls.
 */
import type { ModelAnswer, ModelQuestion, ToolCall } from "./chat-server";

type Answers = readonly Readonly<Record<string, unknown>>[];

const act = (tool: string, action: string, params: object): ToolCall => ({
  tool,
  input: { action, params, context: { reason: "Demande de l’utilisateur" } },
});

/**
 * What an agent does for the print shop besides reading its papers: by words of the request, and from
 * what its calls have answered so far.
 */
const tasksOf = (
  year: number,
): Readonly<Record<string, (answers: Answers, prompt: string) => ModelAnswer>> => ({
  "ancien logiciel"([done], prompt) {
    if (done) return "J’ai repris les soldes.";
    const [, path] = /\[Fichier déposé : (.+?)\]/.exec(prompt) ?? [];
    return [act("fec_action", "IMPORT", { path, mode: "OPENING_ONLY" })];
  },
  "Rapproche la banque"([found, ...done], prompt) {
    // Without a result yet, the pairs are asked for first. The inner IS NOT NULL matters: a single
    // null in that list would make NOT IN true for no row, and nothing would be found.
    if (!found) {
      // Of the same amount, and paid the right way round: of these there is no doubt.
      const sql = `SELECT document.id AS doc_id, txn.id AS txn_id, abs(txn.amount)::float AS amount
        FROM bank_transaction txn JOIN v_open_doc_balance open ON open_balance_eur = abs(txn.amount)
        JOIN document ON document.id = open.id AND payment_sign(document) = sign(txn.amount)
        WHERE txn.id NOT IN (SELECT txn_id FROM reconciliation_group WHERE txn_id IS NOT NULL)`;
      return [{ tool: "query", input: { sql } }];
    }
    const sure = found.rows as readonly { doc_id: string; txn_id: string; amount: number }[];
    if (done.length === 0) {
      // Taking doc_id out leaves txn_id and amount in paid, which are just the fields that the
      // line of the bank movement needs.
      return sure.map(({ doc_id, ...paid }) =>
        act("reconciliation_action", "RECONCILE_DOC", {
          doc_id,
          lignes: [{ type: "TXN", ...paid }],
        }),
      );
    }
    const [period] = /T\d/.exec(prompt) ?? [];
    return `J’ai rapproché ${done.length} mouvements du ${period}\u00a0; il reste ceux dont je ne suis pas sûr.`;
  },
  "mes trajets"([car, ...trips]) {
    const clio = { label: "Clio", vehicle_type: "auto", puissance_cv: 5, is_electric: false };
    if (!car) return [act("ik_action", "ADD_VEHICLE", clio)];
    // The first result is the vehicle, whose id both trips need, so they can't be sent in the same
    // turn as it.
    if (trips.length > 0) return "J’ai noté vos trajets.";
    const drive = (month: string, km: number) =>
      act("ik_action", "CREATE", { vehicle_id: car.id, km, period: `${year}-${month}` });
    return [drive("04", 1200), drive("06", 4300)];
  },
  // The insurance runs until mid-September; 82 of 92 days of the loan's next interest have passed.
  inventaire([done]) {
    if (done) return "J’ai préparé les écritures d’inventaire.";
    const enter = (type_od: string, more: object) =>
      act("od_manual_action", "CREATE", {
        type_od,
        date_piece: `${year}-12-31`,
        libelle: "Inventaire",
        justification: "Inventaire",
        ...more,
      });
    // The same amount stands on both sides, so the entry balances; needs_reversal is set for these
    // entries but not for the stock.
    const accrue = (type_od: string, amount: number, debited: string, credited: string) =>
      enter(type_od, {
        needs_reversal: true,
        lignes: [
          { compte: debited, debit: amount },
          { compte: credited, credit: amount },
        ],
      });
    return [
      enter("variation_stock", { stock: [{ compte: "37", montant: 650 }] }),
      accrue("charge_constatee_avance", 297.5, "486", "616"),
      accrue("charge_a_payer", 111.41, "661", "1688"),
    ];
  },
  "toutes les autres déclarations"([due, ...done]) {
    if (!due) {
      const sql = `SELECT period_id, form_code FROM fiscal_obligation
        JOIN period ON period.id = period_id
        WHERE extract(year FROM end_date) = ${year} AND status NOT IN ('FILED', 'EXEMPT')
        ORDER BY due_date, form_code`;
      return [{ tool: "query", input: { sql } }];
    }
    const forms = due.rows as readonly object[];
    // For three forms the results number 1 after the query, 4 after preparing and 7 after
    // submitting. Without the query, done holds 0, 3 and then 6, and only the last exceeds the
    // number of forms.
    if (done.length === 0) return forms.map((form) => act("fiscal_action", "PREPARE", form));
    if (done.length > forms.length) return "J’ai noté leurs dépôts.";
    return done.map(({ declaration_id }) => act("fiscal_action", "SUBMIT", { declaration_id }));
  },
});

export function shopAgent(year: number, read: (question: ModelQuestion) => ModelAnswer) {
  const tasks = Object.entries(tasksOf(year));
  return (question: ModelQuestion): ModelAnswer => {
    const { prompt, results } = question;
    // The first phrase found wins, in the order in which the tasks are written. Results are parsed
    // for a task only; the reader gets them as raw text, because the answer to its question need
    // not be JSON.
    const task = tasks.find(([words]) => prompt.includes(words))?.[1];
    return task
      ? task(
          results.map((result) => JSON.parse(result)),
          prompt,
        )
      : read(question);
  };
}
