import type { ChangeCall } from "../core/tool";
import { depositsToPrint } from "../deposits/advances";
import { loadPieces, loadPiecesOf } from "../pieces/load";
import { priceWithin } from "../records/invoice-lines";
import { add, type Cents, toCents, toEuros } from "../records/money";
import { saveInvoice } from "./save-invoice";
import { writtenOrder } from "./written-order";

/** What takes off as much net and as much VAT as the deposit had. */
function priceOf(net: Cents, vat: Cents, rate: number): number {
  const price = priceWithin(add(net, vat), rate);
  return toCents(price) === net ? price : toEuros(net);
}

/**
 * Writes an own invoice anew, less the deposits that its customer paid: he pays what his paper says. Tells
 * whether there was one to write.
 */
export async function deductOnPaper(
  call: ChangeCall,
  id: string,
  answer: string,
): Promise<boolean> {
  const { tx } = call;
  const [piece] = await loadPieces(tx, [id]);
  const open = piece ? await depositsToPrint(tx, piece) : [];
  const chosen = open.filter((one) => answer === "deduct" || answer === one.id);
  if (chosen.length === 0) return false;
  const deposits = await loadPiecesOf(tx, chosen);
  const order = writtenOrder(piece?.data);
  const taken = deposits.flatMap(({ id, facts }) =>
    facts.kind === "invoice"
      ? facts.lines.map(({ net, vat, vatRate }) => ({
          description: chosen.find((one) => one.id === id)?.name ?? "",
          quantity: 1,
          unit_price: -priceOf(net, vat, vatRate),
          vat_rate: vatRate,
        }))
      : [],
  );
  // It keeps its number.
  await saveInvoice(call, { ...order, lines: [...order.lines, ...taken] }, id);
  return true;
}
