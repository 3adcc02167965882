import { isDeepStrictEqual } from "node:util";
import { asStored, type Reader, type Transaction } from "../core/database";
import { onlyPaid, ownData } from "../deposits/taken-off";
import { takesOff } from "../pieces/amount-lines";
import { forget, remember } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import { dataWithout } from "../pieces/data";
import type { Answer, Data, InvoiceFacts, Piece } from "../pieces/facts";
import { lessSales } from "../pieces/less-sales";
import { readFacts } from "../pieces/read-facts";
import { negate } from "../records/money";
import { findCounted, hasDeposits } from "../takings/counted-by-source";
import { payTakings } from "../takings/customer-payments";

/** What an invoice says once only its deposit counts: that is a sale now, still to be paid where nobody billed it. */
function depositAsSale(own: InvoiceFacts, isBilled: boolean): Data {
  const taken = own.lines.filter(takesOff);
  const others = own.lines.filter((line) => !takesOff(line));
  const sold = taken.flatMap((line) => {
    const like = others.find(({ vatRate }) => vatRate === line.vatRate) ?? others[0];
    return like
      ? { ...like, vatRate: line.vatRate, net: negate(line.net), vat: negate(line.vat) }
      : [];
  });
  return asStored(lessSales({ ...own, lines: isBilled ? [...sold, ...taken] : sold }, []));
}

/**
 * What a guest paid at the desk is in the till, and his deposit isn't: the invoice that takes it off stays for it alone,
 * and makes it a sale. Nothing where it says so already, "whole" where it counts by itself again.
 */
async function changedPart(tx: Reader, piece: Piece): Promise<Answer | "whole" | undefined> {
  const { nature, facts, answers } = piece;
  const told = answers.invoices_counted;
  if (facts.kind !== "invoice" || facts.variant !== "invoice" || facts.side !== "sale")
    return undefined;
  const isBilled = answers.deposit_invoiced?.answer !== onlyPaid;
  const own = readFacts(
    nature,
    await (isBilled ? dataWithout(tx, piece, "invoices_counted") : ownData(tx, piece)),
  );
  const takesDeposit = own.kind === "invoice" && own.lines.some(takesOff);
  const counted = takesDeposit ? await findCounted(tx, piece) : undefined;
  const isStaying = counted?.is === "counted" && !(await hasDeposits(tx, piece, counted.source));
  if (own.kind !== "invoice" || !isStaying) {
    return told?.answer === "deposit" ? "whole" : undefined;
  }
  const data = depositAsSale(own, isBilled);
  if (isDeepStrictEqual(told?.data, data)) return undefined;
  return { answer: "deposit", about: counted.papers.map((paper) => paper.id), data };
}

/** Of one that was put aside as a whole: the bank may show since that its deposit was no part of the till's sales. */
export async function staysForDeposit(tx: Reader, piece: Piece): Promise<boolean> {
  return typeof (await changedPart(tx, piece)) === "object";
}

/** Tells whether something changed. */
export async function followTakings(tx: Transaction, piece: Piece): Promise<boolean> {
  const { id } = piece;
  const changed = await changedPart(tx, piece);
  if (!changed) return false;
  if (changed === "whole") await forget(tx, id, "invoices_counted");
  else {
    await remember(tx, id, "invoices_counted", changed);
    await payTakings(tx, id, changed.about ?? []);
  }
  return true;
}

/** Of an invoice that was approved for its deposit alone, its owner is asked to book it anew. */
export async function changedPartQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const told = piece.answers.invoices_counted;
  if (told?.answer !== "deposit") return [];
  const changed = await changedPart(tx, piece);
  if (!changed) return [];
  return [
    raise(
      "part_changed",
      "Vos recettes ne comptent plus la même part de cette facture. La comptabiliser à nouveau\u00a0?",
      {
        about: [changed === "whole" ? changed : JSON.stringify(changed.data)],
        ...choices(
          { value: "again", label: "Oui, pour ce qui n’est pas dans les recettes" },
          { value: "keep", label: "Non, la laisser ainsi" },
        ),
      },
    ),
  ];
}
