import { fileAdvice } from "../files";
import { runChange } from "./changes/change";
import { labelled } from "./changes/presentation";
import { type Request, readRequest, unknownNames } from "./core/arguments";
import type { Company } from "./core/company";
import { codeOf } from "./core/files";
import { Refusal } from "./core/refusal";
import type { Answer, Caller, Tool } from "./core/tool";

/** Carries out one call. Every outcome is a flat record whose `status` is "OK" or "ERROR". */
export async function respond(
  tool: Tool,
  args: unknown,
  caller: Caller,
  company: Company,
): Promise<Answer> {
  try {
    const request = readRequest(tool, storable(args), caller);
    const ignored = caller.actor === "LLM" ? unknownNames(request) : [];
    return {
      ...(ignored.length > 0 && { ignored_params: ignored }),
      ...(await carryOut(tool, request, caller, company)),
      status: "OK",
    };
  } catch (error) {
    return refused(error);
  }
}

async function carryOut(
  tool: Tool,
  request: Request,
  caller: Caller,
  company: Company,
): Promise<Answer> {
  const { operation, entity, params } = request;
  const call = { caller, company, entity };
  switch (operation.kind) {
    case "change":
      return runChange(tool, request, operation, call);
    case "read": {
      const run = operation.prepare(params);
      const answer = await company.database.read((tx) => run({ ...call, tx }));
      return labelled(answer, operation.label);
    }
    case "plain":
      return labelled(await operation.prepare(params)(call), operation.label);
  }
}

export function refused(error: unknown): Answer {
  if (error instanceof Refusal) {
    return { status: "ERROR", error: error.message, message: error.message, ...error.details };
  }
  // Standard output belongs to the protocol; the cause is for the log alone.
  console.error(error instanceof Error ? error.stack : error);
  const message =
    advice[codeOf(error)] ?? "L’action n’a pas pu aboutir à cause d’une erreur interne.";
  const told = `${message} Rien n’a été modifié.`;
  return { status: "ERROR", error: told, message: told };
}

/** What a user can do, by the codes of files and of the database. */
const advice: Readonly<Record<string, string>> = {
  ...fileAdvice,
  53100: fileAdvice.ENOSPC,
  // Names and numbers that are looked up have some thousand characters at most.
  54000: "Un nom ou un numéro est trop long. Raccourcissez-le, puis recommencez.",
};

/** PostgreSQL keeps neither NUL characters, which are left out, nor half an emoji, which is refused. */
function storable(value: unknown): unknown {
  if (typeof value === "string") return storableText(value);
  if (Array.isArray(value)) return value.map(storable);
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, one]) => [storableText(key), storable(one)]),
  );
}

function storableText(text: string): string {
  if (/\p{Surrogate}/u.test(text)) {
    throw new Refusal(
      "Un texte contient un caractère incomplet, un émoji coupé par exemple. Corrigez-le, puis recommencez.",
      { code: "bad_request" },
    );
  }
  // Texts that were read from files may hold NUL characters, which say nothing.
  return text.includes("\0") ? text.replaceAll("\0", "") : text;
}
