import { ReactiveMap } from "@solid-primitives/map";
import { formalityQuestion, type ToldAmount } from "../../platform/accounting/records/declarations";
import type { Database } from "../data/database";
import { tellFailure } from "../forms/failure";
import { tellDone } from "../forms/tell-done";
import { groupBy } from "../foundation/values";
import { outcomeOf } from "./declaration-step";
import type { AskFiling } from "./filing-question";
import { fullName } from "./full-name";
import type { DeclarationRow } from "./rows";
import { type Step, stepDone } from "./steps";

/** A form that was chosen, or that somebody asked for. */
export interface Place {
  readonly periodId: string | null;
  readonly code: string;
}

/** What stays also when the page is loaded anew. */
export interface Kept<Value> {
  readonly get: (key: string) => Value | undefined;
  readonly set: (key: string, value: Value | undefined) => void;
}

/** By the period that the screen shows; "" is the whole company. */
export interface Places extends Kept<Place> {
  readonly clear: () => void;
}

/** What the last step of a row came to. */
type StepState =
  | { readonly kind: "running" }
  /** Books that lack work are told point by point, with the way to each. */
  | {
      readonly kind: "refused";
      readonly notes: readonly string[];
      readonly lacksWork: boolean;
      /** What the plan doesn't tell. */
      readonly advice: string | undefined;
    }
  /** It is done, and leaves something to do. */
  | { readonly kind: "to_check"; readonly notes: readonly string[] };

/** What a return then says is read from the books. */
const preparing: readonly Step[] = ["prepare", "prepare_again", "correct"];

/** By the box that it is for. */
export type Typed = Readonly<Record<string, string>>;

/** What stays of the declarations while one looks at something else: the open form, and unread answers. */
export function createDeclarationDesk(
  database: Database,
  askFiling: AskFiling,
  places: Places = new ReactiveMap<string, Place | undefined>(),
  typed: Kept<Typed> = new ReactiveMap<string, Typed | undefined>(),
) {
  const steps = new ReactiveMap<string, StepState>();
  /** What somebody has read of a row, and hidden. */
  const read = new ReactiveMap<string, readonly string[]>();

  function carryOut(
    { code, periodId, declaration }: DeclarationRow,
    step: Step,
    submittedAt: string | undefined,
  ) {
    switch (step) {
      case "choose":
        return database.runMutation({
          key: ["declaration", periodId, "choose"],
          invalidate: [["workflow", periodId], ["work-contexts"]],
          run: () =>
            database.callAction(
              "fiscal_action",
              "CONFIRM_LIASSE_REGIME",
              { period_id: periodId, regime_fiscal: code === "LIASSE_RN" ? "RN" : "RSI" },
              {
                reason: "Régime de liasse confirmé depuis la synthèse déclarations.",
                basis: { kind: "ui_click", ref: `declaration:confirm-regime:${code}` },
                blocking_ref: `period:${periodId}:liasse_regime_choice`,
              },
            ),
        });
      case "submit":
      case "submit_as_sent":
      case "file_away":
        return database.declarationSubmit(
          declaration?.id ?? "",
          { ...(submittedAt && { submittedAt }) },
          periodId,
        );
      case "tell_filed": {
        const reason = "Déposé depuis la synthèse déclarations";
        const question = formalityQuestion(code) ?? "";
        return database.skipBlocking("period", periodId, question, reason, periodId);
      }
      case "kept_elsewhere":
        return database.runMutation({
          key: ["period", periodId, "kept-elsewhere"],
          invalidate: [["workflow", periodId], ["work-contexts"]],
          run: () =>
            // Whoever kept a month kept its year, or all that was due before the company came.
            database.callAction("period_action", "SET_KEPT_ELSEWHERE", {
              period_id: periodId,
              value: true,
            }),
        });
      default:
        return database.declarationPrepare(periodId, code, step === "correct");
    }
  }

  async function undo(correlationId: string, { key, periodId }: DeclarationRow) {
    const result = await database.undoAction(correlationId, periodId);
    if (result.ok) steps.delete(key);
    else tellFailure(result.error, "Annulation impossible");
  }

  return {
    place: (scope: string | null) => places.get(scope ?? ""),
    /** Without a place it shows all that there is to file. */
    show: (scope: string | null, place?: Place) => places.set(scope ?? "", place),
    /** What was typed stays: nobody has noted it yet. */
    reset() {
      for (const kept of [places, steps, read]) kept.clear();
    },

    stepOf: (row: DeclarationRow) => steps.get(row.key),
    isRead: ({ key }: DeclarationRow, note: string) => read.get(key)?.includes(note) ?? false,
    /** What a step left to say goes; of what the return says itself only what is new shows from then on. */
    hide({ key }: DeclarationRow, notes: readonly string[]) {
      if (!steps.delete(key)) read.set(key, [...(read.get(key) ?? []), ...notes]);
    },
    /** What stands in its boxes while one looks at a piece beside it. */
    typedFor: ({ key }: DeclarationRow): Typed => typed.get(key) ?? {},
    type: ({ key }: DeclarationRow, text: Typed) =>
      void typed.set(key, { ...typed.get(key), ...text }),
    /** Completes a return by what only papers tell; says why that wasn't taken. */
    async complete(row: DeclarationRow, inputs: readonly ToldAmount[]): Promise<void> {
      const { periodId, code, label } = row;
      const before = typed.get(row.key);
      const correlationIds: string[] = [];
      // Until it is prepared again, nobody files the former figures.
      steps.set(row.key, { kind: "running" });
      // Each form of an annual return has boxes of its own.
      for (const some of groupBy(inputs, ({ form_code = code }) => form_code).values()) {
        const outcome = await outcomeOf(database.declarationComplete(periodId, code, some));
        if (!outcome.done) {
          steps.delete(row.key);
          tellFailure(outcome.refusal);
          return;
        }
        if (outcome.correlationId) correlationIds.unshift(outcome.correlationId);
      }
      steps.delete(row.key);
      typed.set(row.key, undefined);
      // Once told, its boxes are gone: a slip would stay.
      const takeBack = async () => {
        for (const correlationId of correlationIds) await undo(correlationId, row);
        typed.set(row.key, before);
      };
      const name = fullName(database, label, periodId);
      tellDone(stepDone.prepare_again, name, () => void takeBack());
    },
    async take(row: DeclarationRow, step: Step): Promise<void> {
      if (steps.get(row.key)?.kind === "running") return;
      let day: string | undefined;
      const isSent = step === "submit_as_sent";
      const isFiling = step === "submit" || isSent;
      if (isFiling) {
        const { label, periodId, declaration } = row;
        const payable = declaration?.left_to_pay ?? null;
        const declarationId = declaration?.id ?? "";
        day = await askFiling({ label, periodId, declarationId, payable, isSent });
        if (!day) return;
      }
      steps.set(row.key, { kind: "running" });
      const outcome = await outcomeOf(carryOut(row, step, day));
      if (!outcome.done) {
        const { refusal, advice } = outcome;
        // Where the plan doesn't know what is missing, the refusal alone tells it.
        const lacksWork = outcome.lacksWork && row.obstacles !== undefined;
        steps.set(row.key, { kind: "refused", notes: [refusal], lacksWork, advice });
        return;
      }
      const { correlationId } = outcome;
      // What was filed is corrected, not taken back.
      const isFinal = isFiling || step === "file_away";
      const takeBack = correlationId && !isFinal && (() => void undo(correlationId, row));
      // By then one may look at another period.
      const name = fullName(database, row.label, row.periodId);
      const told = [name, outcome.message].filter(Boolean).join("\n");
      tellDone(stepDone[step], told, takeBack || undefined);
      const { toCheck: notes } = outcome;
      const isPrepared = preparing.includes(step);
      // Its questions are asked again, also those that somebody had hidden.
      if (isPrepared) read.delete(row.key);
      if (isPrepared || notes.length === 0) steps.delete(row.key);
      else steps.set(row.key, { kind: "to_check", notes });
    },
  };
}

export type DeclarationDesk = ReturnType<typeof createDeclarationDesk>;
