import { isDeepStrictEqual } from "node:util";
import { asStored, type Transaction } from "../core/database";
import { takesOff } from "../deposits/taken-off";
import { forget, remember } from "../pieces/answers";
import { dataWithout } from "../pieces/data";
import type { Piece } from "../pieces/facts";
import { lessSales } from "../pieces/less-sales";
import { readFacts } from "../pieces/read-facts";
import { groupBy } from "../records/group";
import { add } from "../records/money";
import { findCounted, payTakings } from "../takings/counted-by-source";

/**
 * What a guest paid at the desk is in the till, and his deposit isn't: the invoice that takes it off stays for it alone,
 * and makes it a sale. Tells whether something changed.
 */
export async function followTakings(tx: Transaction, piece: Piece): Promise<boolean> {
  const { id, nature, facts, answers } = piece;
  const told = answers.invoices_counted;
  if (facts.kind !== "invoice" || facts.variant !== "invoice" || facts.side !== "sale")
    return false;
  const own = readFacts(nature, await dataWithout(tx, piece, "invoices_counted"));
  const takesDeposit = own.kind === "invoice" && own.lines.some(takesOff);
  const counted = takesDeposit ? await findCounted(tx, piece) : undefined;
  if (own.kind !== "invoice" || counted?.is !== "counted") {
    if (told?.answer === "deposit") await forget(tx, id, "invoices_counted");
    return told?.answer === "deposit";
  }
  const rests = [...groupBy(own.lines, ({ vatRate }) => vatRate)].map(([vatRate, lines]) => ({
    vatRate,
    amount: add(...lines.flatMap(({ net, vat }) => [net, vat])),
  }));
  const data = asStored(lessSales(own, rests));
  if (isDeepStrictEqual(told?.data, data)) return false;
  const about = counted.papers.map((paper) => paper.id);
  await remember(tx, id, "invoices_counted", { answer: "deposit", about, data });
  await payTakings(tx, id, about);
  return true;
}
