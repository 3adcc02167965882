import type { PickerOptions } from "../shell";

export type PickerRequest = PickerOptions & { readonly kind: "folders" | "files" | "save" };

export interface MessageRequest {
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
}

/** One of the programs by which a system shows its own dialogs. */
export interface DialogProgram {
  pick(request: PickerRequest): Promise<string[]>;
  /** The index of the button chosen; that of the last one when the dialog was closed. */
  ask(request: MessageRequest): Promise<number>;
}
