import { z } from "zod";
import type { Questions } from "../questions";
import { builtIn } from "./tool";

export function question(questions: Questions) {
  return builtIn({
    name: "question",
    description:
      "Pose des questions à l’utilisateur et attend ses réponses. Propose des options courtes ; il peut aussi répondre librement.",
    input: z.object({
      questions: z
        .array(
          z.object({
            question: z.string().min(1),
            options: z
              .array(z.object({ label: z.string().min(1), description: z.string().optional() }))
              .default([]),
            multiple: z.boolean().optional(),
          }),
        )
        .min(1),
    }),
    asksItself: true,
    async run({ questions: asked }, { session, signal }) {
      const answers = await questions.ask(session, asked, signal);
      // Pages recognise a question put aside by these words.
      if (!answers) throw new Error("The user dismissed this question");
      const output = asked
        .map(
          ({ question }, index) => `${question}\n${answers[index]?.join(", ") || "(sans réponse)"}`,
        )
        .join("\n\n");
      const proposed = asked.flatMap(({ options }) => options.map(({ label }) => label));
      // A harmless question could be asked to have the words of an option said.
      const typed = answers.flat().filter((answer) => !proposed.includes(answer));
      return { output, metadata: { answers, typed } };
    },
  });
}
