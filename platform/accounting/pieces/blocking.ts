import {
  type Blocking,
  type BlockingSection,
  type PieceBlockingCode,
  pieceQuestions,
  type ResolutionSchema,
} from "../records/blockings";

/** A blocking that the rules ask for; the moment of its creation comes when it is stored. */
export type Raised = Omit<Blocking, "created_at"> & {
  readonly code: PieceBlockingCode;
  readonly section: BlockingSection;
};

export function raise(
  code: PieceBlockingCode,
  description: string,
  more: Pick<Blocking, "about" | "details" | "resolution_schema" | "skip_consequence"> = {},
): Raised {
  const { section, kind } = pieceQuestions[code];
  return { code, kind, section, description, ...more };
}

interface Choice {
  readonly value: string;
  readonly label: string;
}

interface Answered {
  readonly resolution_schema: ResolutionSchema;
}

/** Answered by one of a few buttons. */
export function choices(...options: readonly Choice[]): Answered {
  return { resolution_schema: { layout: "choice", choice_key: "action", choices: options } };
}

/** Answered by a plain confirmation. */
export const acknowledge: Answered = { resolution_schema: { layout: "acknowledge" } };
