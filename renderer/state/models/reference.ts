import type { Model, ModelRef } from "../../../platform/agent-server/client";
import { isRecord } from "../../foundation/values";

/** Visibility and recent models are filed so; remembered variants have a slash instead. */
export const modelKey = ({ providerID, modelID }: ModelRef) => `${providerID}:${modelID}`;
export const variantKey = ({ providerID, modelID }: ModelRef) => `${providerID}/${modelID}`;

export const sameModel = (a: ModelRef, b: ModelRef) =>
  a.providerID === b.providerID && a.modelID === b.modelID;

/** "provider/model"; the model's own name may hold further slashes. */
export function tolvoParseModelRef(text: string): ModelRef | undefined {
  const slash = text.indexOf("/");
  if (slash <= 0 || slash === text.length - 1) return undefined;
  return { providerID: text.slice(0, slash), modelID: text.slice(slash + 1) };
}

type Input = "image" | "pdf";

/** Servers of earlier releases list a model's inputs in another form. */
export function tolvoSupportsInput(model: unknown, input: Input): boolean {
  if (!isRecord(model)) return false;
  const { capabilities, modalities } = model;
  const flags = isRecord(capabilities) ? capabilities.input : undefined;
  if (isRecord(flags) && flags[input] !== undefined) return Boolean(flags[input]);
  const listed = isRecord(modalities) ? modalities.input : undefined;
  return Array.isArray(listed) && listed.includes(input);
}

/** Pieces come as pictures and as PDF files: a model has to read both. */
export const tolvoSupportsRequiredAttachments = (model: Pick<Model, "capabilities">) =>
  tolvoSupportsInput(model, "image") && tolvoSupportsInput(model, "pdf");
