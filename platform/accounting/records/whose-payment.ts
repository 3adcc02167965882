import {
  isOfService,
  isOfTreasury,
  isPurpose,
  isRemittance,
  type Named,
  namedAmong,
  saysAdvance,
  saysCosts,
  saysInFull,
  saysWhole,
  tellsAnother,
} from "./bank-texts";

/** A movement, as its bank tells it. */
export interface ToldPayment {
  /** Label and reference. */
  readonly text: string;
  /** As `payer_words()` finds him; none where the bank names nobody, as of a cheque. */
  readonly payee: string | null;
}

export interface KnownParty {
  readonly name: string;
  readonly is_customer: boolean;
}

/** Whose money a movement may be. Insurers and factors, who are suppliers, pay what customers owe. */
export const partiesFor = (amount: number, parties: readonly KnownParty[]): readonly string[] =>
  parties.flatMap((one) => (amount < 0 || one.is_customer ? one.name : []));

interface Billed extends Named {
  /** Asks for a deposit: another bill is hardly paid by what the bank calls one. */
  readonly isDeposit?: boolean | undefined;
}

/**
 * - his: the bank names the piece, or its party.
 * - anybody: it names nobody.
 * - unknown: somebody whom the books don't know, which may be another name of his.
 * - other: somebody else, or another piece.
 */
export type Whose = "his" | "anybody" | "unknown" | "other";

/** Whom the bank names. */
function namesIn({ text, payee }: ToldPayment, parties: readonly string[]) {
  const toldOf = namedAmong(
    text,
    parties.map((thirdParty) => ({ thirdParty })),
  );
  const words = payee?.split(" ").filter((word) => !isPurpose(word)) ?? [];
  const isWithin = (party: string) => saysWhole(party, words.join(" "));
  // A platform sells for others, and costs are paid back to whom no bill names.
  const mayBeForOthers = isOfService(text) || saysCosts(text);
  return {
    toldOf,
    isNobody: words.length === 0 || isRemittance(text) || isOfTreasury(text),
    isSaid: (party: string) => saysWhole(text, party) || isWithin(party),
    isKnown:
      !mayBeForOthers &&
      parties.some(
        (thirdParty) =>
          toldOf({ thirdParty }) && (saysInFull(text, thirdParty) || isWithin(thirdParty)),
      ),
  };
}

/**
 * Whose piece a payment of just its sum is. Two often ask for one sum: where the bank names one of the parties that the
 * books know, it is his piece or none.
 */
export function whoseAmong(
  payment: ToldPayment,
  parties: readonly string[],
): (piece: Billed) => Whose {
  const { text } = payment;
  // Most movements have no such piece, and large books thousands of parties.
  let names: ReturnType<typeof namesIn> | undefined;
  return ({ thirdParty: party, number, isDeposit = false }) => {
    names ??= namesIn(payment, parties);
    const told = names.toldOf({ thirdParty: party, number });
    if (told === "number") return "his";
    if (tellsAnother(text, number)) return "other";
    // "VIR LEA FOURNEL" doesn't pay Hugo's bill, though nobody knows her yet.
    const isSaid = Boolean(party && names.isSaid(party));
    if (told && isSaid) return "his";
    if (!isDeposit && saysAdvance(text)) return "other";
    if (names.isNobody) return "anybody";
    return names.isKnown && party && !isSaid ? "other" : "unknown";
  };
}
