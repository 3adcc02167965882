import { createEffect, createSignal, onCleanup, untrack } from "solid-js";
import { failureText, tellFailure } from "../../../forms/failure";
import { getSirenFromWorktree } from "../../../state/layout/company-folder";
import { type CompanyRead, type CompanyRows, readCompany } from "../../company-reads";
import { settingsCacheVersion } from "../../query-cache";
import type { SettingsMcp } from "../../tool-caller";

/** The caller of one company, whichever the window shows by the time it is used. */
export const callerIn = ({ mcpCall }: SettingsMcp, folder: string): SettingsMcp => ({
  currentWorkdir: () => folder,
  currentSiren: () => getSirenFromWorktree(folder),
  mcpCall: (tool, args) => mcpCall(tool, args, folder),
});

export interface CompanyReading<Value = unknown> {
  readonly caller: SettingsMcp;
  readonly name: CompanyRead;
  /** Unset until a read of this company has succeeded. */
  value(): Value | undefined;
  /** Version of the settings' cache when the value was asked for. */
  asked(): number;
  /** Why the last read failed. */
  failure(): string | undefined;
  retry(): void;
  /** Resolves when everything that was asked for has come or failed. */
  arrived(): Promise<void>;
}

interface Answered<Value> {
  readonly folder: string;
  readonly asked: number;
  readonly value?: Value;
  readonly failure?: string | undefined;
}

/**
 * What a tab shows of the window's company, read again whenever the books change. Another company
 * begins with nothing, and no answer takes the place of a later one.
 */
export function createCompanyRead<Name extends CompanyRead>(
  caller: SettingsMcp,
  name: Name,
): CompanyReading<CompanyRows<Name>> {
  type Answer = Answered<CompanyRows<Name>>;
  const [answered, setAnswered] = createSignal<Answer>();
  const [attempts, setAttempts] = createSignal(0);
  const own = () => (answered()?.folder === caller.currentWorkdir() ? answered() : undefined);
  let arrival = Promise.resolve();
  let isGone = false;
  onCleanup(() => {
    isGone = true;
  });

  createEffect(() => {
    const folder = caller.currentWorkdir();
    const asked = settingsCacheVersion();
    attempts();
    if (!folder || !getSirenFromWorktree(folder)) return;
    const take = (answer: Partial<Answer>) => {
      const before = untrack(own);
      const isLate = folder !== untrack(caller.currentWorkdir) || (before?.asked ?? -1) > asked;
      if (isGone || isLate) return;
      setAnswered({ asked: -1, ...before, failure: undefined, ...answer, folder });
      // A tab without content tells the failure itself.
      if (answer.failure && before?.value !== undefined) tellFailure(answer.failure);
    };
    arrival = readCompany(callerIn(caller, folder), name).then(
      (value) => take({ value, asked }),
      (error) => take({ failure: failureText(error) }),
    );
  });

  return {
    caller,
    name,
    value: () => own()?.value,
    asked: () => own()?.asked ?? -1,
    failure: () => own()?.failure,
    arrived: () => arrival,
    retry: () => setAttempts((count) => count + 1),
  };
}
