/*
 * Runs one changing call in a transaction and turns what it did into a history entry and an
 * answer. The operation gets a call object whose callbacks fill lists kept outside the
 * transaction: what to restore on failure, what to finish on success, what to read at the end. The
 * row changes recorded under one correlation id then feed the history, the effects and the
 * presentation.
 */
import { randomUUID } from "node:crypto";
import type { Request } from "../core/arguments";
import { isOutcomeUnknown, type Transaction } from "../core/database";
import { whileTelling } from "../core/progress";
import { followChanges } from "../core/recorded";
import { outdated, Refusal } from "../core/refusal";
import type { Answer, Call, ChangeCall, ChangeOperation, Tool } from "../core/tool";
import { evaluate } from "../evaluation/evaluation";
import { followReadings } from "../made-records/made-records";
import { loadPeriods } from "../periods/load";
import { lastChangeSql } from "../records/changes";
import { renewClaims } from "../vehicles/claim";
import { blockingChanges } from "./blocking-changes";
import { effectsOf } from "./effects";
import { touchedEntities } from "./entities";
import { enterInHistory } from "./history";
import { foundPeriods } from "./known-periods";
import { domainOf, labelled, labelOf, presentAction } from "./presentation";
import { keepPrinted } from "./printed-changes";
import { subjectsOf, undoneSubjects } from "./subjects";
import { touchedPeriods } from "./touched-periods";

/**
 * Carries out a change and everything that follows from it in one transaction: the touched
 * pieces are evaluated again, the history gets its entry, and only then the books change.
 */
export async function runChange(
  tool: Tool,
  request: Request,
  operation: ChangeOperation,
  call: Call,
): Promise<Answer> {
  // Whatever `prepare` throws comes up here, before a transaction is open or anything needs
  // restoring.
  const run = operation.prepare(request.params);
  const correlationId = `act_${randomUUID().replaceAll("-", "")}`;
  const restores: (() => Promise<void>)[] = [];
  const finishes: (() => Promise<void>)[] = [];
  const details: string[] = [];
  const readings: (() => Promise<Answer>)[] = [];
  let undoOf: string | undefined;

  const carryOut = async (tx: Transaction): Promise<Answer> => {
    // The last argument limits the setting to this transaction. `followChanges` and the deletion
    // below use the same id.
    await tx.run("SELECT set_config('tolvo.correlation_id', $1, true)", [correlationId]);
    if (request.asOf !== undefined) await refuseOutdated(tx, request.asOf);
    // Must come before `run`: `effectsOf` compares these periods with those loaded after the
    // change.
    const found = await foundPeriods(tx, call.company);
    const changeCall: ChangeCall = {
      ...call,
      tx,
      detail: (text) => details.push(text),
      onFailure: (restore) => restores.push(restore),
      onSuccess: (finish) => finishes.push(finish),
      leaving: new Set(),
      tellAtEnd: (read) => readings.push(read),
      undoes: (id) => {
        undoOf = id;
      },
    };
    const checkPrinted = await keepPrinted(tx, call.caller, request.action === "ANNOTATE");
    let answer = await run(changeCall);
    await renewClaims(changeCall);
    // An undo puts such records back itself.
    if (!undoOf) await followReadings(tx);
    // Comes after the operation, the claims and the readings, so that the rows they changed are
    // followed too.
    const changes = await evaluate(tx, followChanges(tx, correlationId));
    await checkPrinted(changes);
    // Read after the evaluation, so the answer tells its results as well; where two give the same
    // field, the later one wins.
    for (const read of readings) answer = { ...answer, ...(await read()) };
    if (changes.length === 0) {
      // Everything stood as asked already: no entry in the history, nothing to undo.
      await tx.run("DELETE FROM audit_change WHERE correlation_id = $1", [correlationId]);
      return labelled(answer, operation.label);
    }

    const entities = touchedEntities(changes);
    // For any other action this stays undefined, and then no ended blocking counts as resolved.
    const answered = /^RESOLVE_/.test(request.action ?? "")
      ? String(request.params.code)
      : undefined;
    const action = {
      correlationId,
      tool,
      request,
      caller: call.caller,
      label: labelOf(tool, request, operation.label),
      details,
      changes,
      entities,
      subjects: undoOf
        ? await undoneSubjects(tx, undoOf)
        : await subjectsOf(tx, domainOf(tool, request), request.params, entities),
      blockings: blockingChanges(changes, answered),
      periodIds: await touchedPeriods(tx, changes, entities),
      undoOf,
    };
    await enterInHistory(tx, action);
    const context = call.company.workContext(call.caller.session);
    const periods = await loadPeriods(tx);
    // Waits until the write has succeeded, so a change that was rolled back hands on no periods.
    finishes.push(async () => found.leave(periods));
    const effects = await effectsOf(tx, action, found.periods, periods, context);
    return presentAction(tx, action, effects, answer);
  };

  const { database } = call.company;
  // Files come to rest before the next change, which may want their names.
  const finished = async () => {
    const answer = await database.write(carryOut).catch(async (error) => {
      // If the outcome is unknown the books may hold the change, so nothing is restored. Otherwise
      // the last step is taken back first, and a restore that fails is logged without stopping the
      // others.
      if (!isOutcomeUnknown(error)) {
        for (const restore of restores.reverse()) await restore().catch(console.error);
      }
      throw guarded(error);
    });
    // The change stands by now, so a failure here is logged and the answer still goes out.
    for (const finish of finishes) await finish().catch(console.error);
    return answer;
  };
  return whileTelling(() => database.alone(finished));
}

/** Whoever writes a whole record would write over what others changed of it since. */
async function refuseOutdated(tx: Transaction, asOf: number): Promise<void> {
  const last = await tx.first<{ id: number }>(lastChangeSql);
  // With 41 given and 42 as the last change, the call is refused; so it is when no change is
  // found.
  if (last?.id !== asOf) throw outdated();
}

/** The database's own guards refuse too, in sentences of theirs. */
function guarded(error: unknown): unknown {
  // P0001 is PostgreSQL's code for an exception raised in its own procedures. Other errors pass
  // through untouched.
  if (!(error instanceof Error && "code" in error && error.code === "P0001")) return error;
  if (!error.message.includes("approved_entries_immutable")) return new Refusal(error.message);
  return new Refusal("Une écriture validée ne peut plus être modifiée. Contrepassez-la d’abord.");
}
