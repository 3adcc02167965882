import { createSignal, type Signal } from "solid-js";
import type { WorkContextOption } from "./work-context/options";
import type { WorkContext } from "./work-context/work-context";
import type { WorkflowSnapshot } from "./workflow/snapshot";

/** What the page knows of a company while its screens come and go. */
export interface CompanyMemory {
  readonly directory: string;
  readonly workContext: Signal<WorkContext>;
  readonly options: Signal<readonly WorkContextOption[]>;
  /** The state of the work on the whole company, as it was read last. */
  workflow: WorkflowSnapshot | undefined;
  /** The work context that the tool server was told last, and the end of the queue that tells it. */
  syncedKey: string | null;
  syncing: Promise<void>;
  /** Goes up when the company is left: answers to what was asked before are dropped. */
  epoch: number;
}

const remember = (directory: string): CompanyMemory => ({
  directory,
  workContext: createSignal<WorkContext>({ kind: "global" }),
  options: createSignal<readonly WorkContextOption[]>([]),
  workflow: undefined,
  syncedKey: null,
  syncing: Promise.resolve(),
  epoch: 0,
});

let memory: CompanyMemory | undefined;

/** One company at a time: screens of the former one, which still end, keep a memory that nobody reads. */
export function memoryOf(directory: string): CompanyMemory {
  if (memory?.directory !== directory) memory = remember(directory);
  return memory;
}

export function forgetCompany(company: CompanyMemory): void {
  company.epoch++;
  company.syncedKey = null;
  company.syncing = Promise.resolve();
  company.workflow = undefined;
  company.options[1]([]);
  company.workContext[1]({ kind: "global" });
}
