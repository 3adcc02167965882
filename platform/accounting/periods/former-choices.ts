import type { Columns, Reader, Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import { type Day, dayOf, todayIso } from "../records/days";
import { exerciseHolding } from "../records/exercise";
import { type SimplifiedVat, type VatRegime, vatRegimeIn } from "./calendar";
import {
  calendarRules,
  type DatedSettings,
  type Former,
  type FormerChoices,
  loadSettings,
  type StoredSettings,
} from "./settings";

/** Since when a choice counts: left out it stays, null makes the choice before a mistake. */
type Since = Day | null | undefined;

interface Choices extends Pick<StoredSettings, "regime_tva" | "closing_month" | "closing_day"> {
  readonly regime_tva_depuis?: Since;
  readonly closing_depuis?: Since;
}

/** What the settings remember of the rhythm of returns and of the closing day that others replace now. */
export function formerCalendar(stored: StoredSettings, next: Choices): FormerChoices {
  const { former = {} } = stored.metadata;
  const { regime_tva, tva_depuis: since } = stored;
  const wasExempt = regime_tva === "FRANCHISE";
  const isExempt = next.regime_tva === "FRANCHISE";
  const rhythm = wasExempt ? former.taxed?.regime : regime_tva;
  return {
    ...former,
    regime_tva: isExempt || !rhythm ? former.regime_tva : formerRhythm(rhythm, stored, next),
    closing: withDay(
      formerOf(closingDay(stored), former.closing, closingDay(next), stored),
      next.closing_depuis,
    ),
    taxed: isExempt ? (wasExempt ? former.taxed : { regime: regime_tva, since }) : undefined,
  };
}

/** Whoever turns to the simplified regime after its end gets the quarters that the law has in its place. */
export function vatRegimeChosen(
  stored: StoredSettings,
  { regime_tva, regime_tva_depuis: since }: Choices,
): VatRegime {
  return since
    ? vatRegimeIn(exerciseHolding(since, calendarRules(stored)), regime_tva, stored)
    : regime_tva;
}

function formerRhythm(
  rhythm: VatRegime,
  stored: StoredSettings,
  next: Choices,
): Former<VatRegime> | undefined {
  const { regime_tva, regime_tva_depuis: since } = next;
  const before = stored.metadata.former?.regime_tva;
  const chosen = vatRegimeChosen(stored, next);
  if (!since || chosen === regime_tva) {
    return withDay(formerOf(rhythm, before, regime_tva, stored), since);
  }
  const on = stored.today;
  const replaced = lasting({ was: rhythm, on, until: since, before }, chosen);
  // Without a day: its owner is asked whether he had it until its end.
  return replaced?.was === regime_tva ? replaced : { was: regime_tva, on, before: replaced };
}

const closingDay = ({ closing_month, closing_day }: Choices) =>
  dayOf(2024, closing_month, closing_day).slice(5);

/** A choice that lasted no day was only tried. */
function formerOf<Choice>(
  present: Choice,
  former: Former<Choice> | undefined,
  next: Choice,
  { today, simplifiedVatEnds }: SimplifiedVat & { readonly today: Day },
): Former<Choice> | undefined {
  if (isSame(present, next)) return former;
  // Nobody chose the quarters that came after the simplified regime: another rhythm begins where they did.
  const followedLaw =
    former?.was === "SIMPLIFIE" && present === "TRIMESTRIEL" && former.until === simplifiedVatEnds;
  const wasTried =
    former && (followedLaw || (former.on === today && (!former.until || isSame(former.was, next))));
  const last = wasTried ? former : { was: present, on: today, before: former };
  // Who comes back to his first choice may say that the one in between was right until a day.
  return isSame(last.was, next) ? (last.before ?? { was: present, on: today }) : last;
}

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

function withDay<Choice>(
  former: Former<Choice> | undefined,
  until: Since,
): Former<Choice> | undefined {
  if (until && !former) {
    throw new Refusal("Aucun autre choix n’est connu avant ce jour\u00a0: laissez la date vide.");
  }
  return former && until !== undefined ? { ...former, until: until ?? undefined } : former;
}

type Change<Setting extends keyof DatedSettings = keyof DatedSettings> = {
  readonly [One in Setting]: readonly [
    setting: One,
    from: DatedSettings[One],
    to: DatedSettings[One],
    /** "year": nobody is asked, and years that have ended stay as they were. */
    since: Since | "year",
  ];
}[Setting];

/** What the settings remember of those that change, or that get another day. */
export async function formerSettings(
  tx: Reader,
  former: FormerChoices,
  changes: readonly Change[],
): Promise<FormerChoices | undefined> {
  const now = await tx.first<{ today: Day; year: Day | null }>(
    `SELECT current_date AS today, (SELECT start_date FROM period
       WHERE type = 'EXERCICE' AND current_date BETWEEN start_date AND end_date) AS year`,
  );
  const { today, year } = now ?? { today: todayIso(), year: null };
  const next: Record<string, Former<unknown> | undefined> = {};
  for (const [setting, from, to, told] of changes) {
    const known: Former<unknown> | undefined = former[setting];
    // What was empty is only filled in; the right to the reduced rate is there until somebody says otherwise.
    if (!isSame(from, to) && isEmpty(from) && setting !== "reduced_rate") continue;
    const since = told === "year" ? (isSame(from, to) ? undefined : (year ?? today)) : told;
    next[setting] =
      since && !isSame(from, to)
        ? lasting({ was: from, on: today, until: since, before: known }, to)
        : withDay(formerOf<unknown>(from, known, to, { today }), since);
  }
  const choices = { ...former, ...next };
  return Object.values(choices).some(Boolean) ? choices : undefined;
}

/** Remembers what else changes than the fiscal settings themselves, where there are some already. */
export async function keepFormer(
  tx: Transaction,
  changes: readonly Change[],
  columns: Columns = {},
): Promise<void> {
  const stored = await loadSettings(tx);
  if (!stored) return;
  await keepSettledYears(tx);
  const former = await formerSettings(tx, stored.metadata.former ?? {}, changes);
  const metadata = { ...stored.metadata, former };
  await tx.update("fiscal_settings", "1", { ...columns, metadata });
}

/** A company that the micro regime isn't for files a return of its own. */
export async function endMicro(tx: Transaction, since: Since): Promise<void> {
  const stored = await loadSettings(tx);
  if (stored?.regime_fiscal !== "MICRO") return;
  await keepFormer(tx, [["regime_fiscal", "MICRO", "RSI", since]], { regime_fiscal: "RSI" });
}

const isEmpty = (value: unknown) => value === null || isSame(value, {});

/** Without a choice that counted for no day, and without one that goes on. */
function lasting<Choice>(former: Former<Choice>, next: Choice): Former<Choice> | undefined {
  const { was, until, before } = former;
  if (isSame(was, next)) return before;
  const isOver = until && before?.until && until <= before.until;
  return isOver ? lasting({ ...before, until }, next) : former;
}

/** Years that were filed or closed keep the settings that they were filed with, whatever is told of them later. */
export async function keepSettledYears(tx: Transaction): Promise<void> {
  await tx.run(
    `UPDATE period exercise SET metadata = CASE WHEN is_settled
       THEN metadata || jsonb_build_object('settings', to_jsonb(own)) ELSE metadata - 'settings' END
     FROM (
       SELECT id, stage = 'closed' OR EXISTS (
         SELECT FROM period filed JOIN fiscal_declaration ON period_id = filed.id
         JOIN ref_fiscal_form form ON form.code = form_code
         WHERE filed.end_date = year.end_date AND submitted_at IS NOT NULL
           AND (form_type = 'LIASSE' OR form_code IN ('2065', '2572', 'REVENU_DIRIGEANT'))) AS is_settled
       FROM period year WHERE type = 'EXERCICE') AS state
     CROSS JOIN LATERAL (
       SELECT regime_imposition, regime_fiscal, categorie_activite, caisse_retraite, zone_geo, reduced_rate,
         legal_form FROM period year, settings_on(end_date) WHERE year.id = state.id) AS own
     WHERE exercise.id = state.id AND is_settled <> (metadata ? 'settings')`,
  );
}
