import type { LanguageModelMiddleware } from "ai";
import { pdfConverter } from "./instead-of-pdf";
import type { LanguageModelV3, Prompt, UserContent } from "./language-model";
import { isTooLong } from "./thrown";

type File = Extract<UserContent[number], { type: "file" }>;
type Send = (prompt: Prompt) => ReturnType<LanguageModelV3["doStream"]>;

/**
 * A protected PDF or a damaged picture is refused together with the whole conversation, now and each
 * time it is sent again. What can be read of it stands in its place then, at last only its name; all
 * other files stay.
 */
export function legibleWhenRefused(): LanguageModelMiddleware {
  const convert = pdfConverter();
  const instead = new WeakMap<object, UserContent>();
  const accepted = new WeakSet<object>();

  const legible = (part: UserContent[number]): UserContent =>
    (part.type === "file" && instead.get(keyOf(part))?.flatMap(legible)) || [part];

  async function replace(file: File): Promise<void> {
    const name = file.filename ?? "Un fichier joint";
    const refused = `(${name} est illisible : le fournisseur l’a refusé.)`;
    const isPdf = file.mediaType === "application/pdf";
    const [message] = isPdf ? await convert([{ role: "user", content: [file] }]) : [];
    const pages = message?.role === "user" ? message.content : undefined;
    instead.set(keyOf(file), pages ?? [{ type: "text", text: refused }]);
  }

  return {
    specificationVersion: "v3",
    async wrapStream({ params, model }) {
      const send: Send = async (prompt) => model.doStream({ ...params, prompt });
      const replaced: File[] = [];
      for (;;) {
        const prompt = eachPart(params.prompt, legible);
        const files = filesIn(prompt);
        try {
          const answer = await send(prompt);
          for (const file of files) accepted.add(keyOf(file));
          return answer;
        } catch (refusal) {
          const suspects = files.filter((file) => !accepted.has(keyOf(file)));
          const refused = isAboutFiles(refusal) && (await findRefused(prompt, suspects, send));
          if (!refused) {
            // It was about something else.
            for (const file of replaced) instead.delete(keyOf(file));
            throw refusal;
          }
          await replace(refused);
          replaced.push(refused);
        }
      }
    },
  };
}

/** The first file without which the provider takes the prompt, found by halves. */
async function findRefused(
  prompt: Prompt,
  suspects: readonly File[],
  send: Send,
): Promise<File | undefined> {
  const isTakenWith = async (count: number) => {
    const left = new Set(suspects.slice(count).map(keyOf));
    const isLeft = (part: UserContent[number]) => part.type === "file" && left.has(keyOf(part));
    const shorter = eachPart(prompt, (part) =>
      isLeft(part) ? [{ type: "text", text: "(Un fichier.)" }] : [part],
    );
    try {
      const { stream } = await send(shorter);
      await stream.cancel();
      return true;
    } catch (error) {
      if (isAboutFiles(error)) return false;
      throw error;
    }
  };
  // With one suspect the next try shows the same.
  if (suspects.length > 1 && !(await isTakenWith(0))) return undefined;
  let [taken, refused] = [0, suspects.length];
  while (refused - taken > 1) {
    const middle = Math.floor((taken + refused) / 2);
    if (await isTakenWith(middle)) taken = middle;
    else refused = middle;
  }
  return suspects[refused - 1];
}

function isAboutFiles(error: unknown): boolean {
  const status = error instanceof Error && "statusCode" in error ? error.statusCode : undefined;
  return (status === 400 || status === 413 || status === 422) && !isTooLong(error);
}

function eachPart(prompt: Prompt, change: (part: UserContent[number]) => UserContent): Prompt {
  return prompt.map((message) =>
    message.role === "user" ? { ...message, content: message.content.flatMap(change) } : message,
  );
}

function filesIn(prompt: Prompt): File[] {
  return prompt.flatMap((message) =>
    message.role === "user" ? message.content.filter((part) => part.type === "file") : [],
  );
}

/** The content of a file stays the same object from call to call, unlike the part around it. */
function keyOf(file: File): object {
  return typeof file.data === "string" ? file : file.data;
}
