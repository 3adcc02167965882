/*
 * Works out which earlier choices of VAT regime and closing day the settings must go on
 * remembering when new ones replace them. formerChoices compares the stored row with the next
 * choices, formerOf puts a replaced value at the head of a chain linked by its before field, and
 * withDay sets or removes the day until which that value counted.
 */
import { Refusal } from "../core/refusal";
import type { Former, FormerChoices, StoredSettings } from "../periods/settings";
import { type Day, dayOf } from "../records/days";

interface Choices extends Pick<StoredSettings, "regime_tva" | "closing_month" | "closing_day"> {
  /** Since when they count: left out they stay, null makes the choice before a mistake. */
  readonly regime_tva_depuis?: Day | null | undefined;
  readonly closing_depuis?: Day | null | undefined;
}

/** What the settings remember of the choices that others replace now. */
export function formerChoices(stored: StoredSettings, next: Choices): FormerChoices | undefined {
  const { former = {} } = stored.metadata;
  const { today, regime_tva, tva_depuis: since } = stored;
  const wasExempt = regime_tva === "FRANCHISE";
  const isExempt = next.regime_tva === "FRANCHISE";
  // In franchise the rhythm to compare is the one from before it: MENSUEL, then FRANCHISE, then
  // TRIMESTRIEL keeps MENSUEL as the replaced rhythm.
  const rhythm = wasExempt ? former.taxed?.regime : regime_tva;
  const choices = {
    regime_tva:
      isExempt || !rhythm
        ? former.regime_tva
        : withDay(
            formerOf(rhythm, former.regime_tva, next.regime_tva, today),
            next.regime_tva_depuis,
          ),
    closing: withDay(
      formerOf(closingDay(stored), former.closing, closingDay(next), today),
      next.closing_depuis,
    ),
    taxed: isExempt ? (wasExempt ? former.taxed : { regime: regime_tva, since }) : undefined,
  };
  return Object.values(choices).some(Boolean) ? choices : undefined;
}

const closingDay = ({ closing_month, closing_day }: Choices) =>
  dayOf(2024, closing_month, closing_day).slice(5);

/** A choice that lasted no day was only tried. */
function formerOf<Choice extends string>(
  present: Choice,
  former: Former<Choice> | undefined,
  next: Choice,
  today: Day,
): Former<Choice> | undefined {
  if (present === next) return former;
  const wasTried = former && !former.until && former.on === today;
  const last = wasTried ? former : { was: present, on: today, before: former };
  // MENSUEL to TRIMESTRIEL and back on one day, with no end day told, gives the chain it began
  // with; on a later day the return is recorded as a change of its own.
  return last.was === next ? last.before : last;
}

function withDay<Choice extends string>(
  former: Former<Choice> | undefined,
  until: Day | null | undefined,
): Former<Choice> | undefined {
  if (until && !former) {
    throw new Refusal("Aucun autre choix n’est connu avant ce jour\u00a0: laissez la date vide.");
  }
  return former && until !== undefined ? { ...former, until: until ?? undefined } : former;
}
