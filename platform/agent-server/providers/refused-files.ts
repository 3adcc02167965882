import type { LanguageModelMiddleware } from "ai";
import { isTooLong } from "../agent/failure";
import type { Prompt, UserContent } from "./language-model";
import { pdfConverter } from "./pdf-pages";

/**
 * A protected PDF or a damaged picture is refused together with the whole conversation, now and each
 * time it is sent again. What can be read of it is sent then, at last only its name.
 */
export function legibleWhenRefused(): LanguageModelMiddleware {
  const convert = pdfConverter();
  return {
    specificationVersion: "v3",
    async wrapStream({ doStream, params, model }) {
      const send = async (prompt: Prompt) => model.doStream({ ...params, prompt });
      try {
        return await doStream();
      } catch (refusal) {
        if (!isAboutFiles(refusal, params.prompt)) throw refusal;
        const legible = await convert(params.prompt);
        return send(legible).catch((error: unknown) => {
          if (!isAboutFiles(error, legible)) throw error;
          return send(withoutFiles(legible));
        });
      }
    },
  };
}

function isAboutFiles(error: unknown, prompt: Prompt): boolean {
  const status = error instanceof Error && "statusCode" in error ? error.statusCode : undefined;
  const hasFiles = prompt.some(
    ({ role, content }) => role === "user" && content.some(({ type }) => type === "file"),
  );
  return hasFiles && (status === 400 || status === 413 || status === 422) && !isTooLong(error);
}

function withoutFiles(prompt: Prompt): Prompt {
  return prompt.map((message) => {
    if (message.role !== "user") return message;
    const content = message.content.map((part): UserContent[number] => {
      if (part.type !== "file") return part;
      const name = part.filename ?? "Un fichier joint";
      return { type: "text", text: `(${name} est illisible : le fournisseur l’a refusé.)` };
    });
    return { ...message, content };
  });
}
