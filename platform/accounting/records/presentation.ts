import type { ChangeAnswer } from "./changes";

type Fields = Readonly<Record<string, unknown>>;

/** What a call of the agent tells the screens: what was done, and what they may show of it. */
export interface ToolPresentation extends Partial<ChangeAnswer["presentation"]> {
  /** The kind of viewer: "mdx", "document-detail", "workflow". */
  readonly component?: string;
  /** The view or object that the call opened. */
  readonly name?: string;
  /** File of an "mdx" view; with its own label and icon where no view has a name. */
  readonly path?: string;
  readonly icon?: string;
  readonly params?: Fields;
  readonly filters?: Fields;
  /** Whether the tool wants it shown in the side panel. */
  readonly show?: boolean;

  readonly action?: "open_declarations" | "open_document" | "set_work_context" | "set_work_session";
  readonly period_id?: string | null;
  readonly form_code?: string;
  readonly kind?: "period" | "global";
  /** The company to turn to. */
  readonly mode?: "company";
  readonly siren?: string;
  /** The piece that the next step is about. */
  readonly doc_id?: string;

  /** The scope that a read used, in particular when it had to choose one. */
  readonly scope_label?: string;
  readonly scope_kind?: "period" | "global";
  readonly scope_date_from?: string;
  readonly scope_date_to?: string;
  readonly scope_fallback_from_label?: string;
}
