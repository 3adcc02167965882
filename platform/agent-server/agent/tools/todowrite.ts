/*
 * Replaces the whole task list of a session with the one the model sends; nothing is merged with
 * the earlier list.
 */
import { z } from "zod";
import type { Conversations } from "../../host";
import { builtIn } from "./tool";

export function todowrite(conversations: Conversations) {
  return builtIn({
    name: "todowrite",
    description:
      "Remplace la liste des tâches que l’utilisateur voit. Utile dès trois étapes ; une seule est « in_progress » à la fois.",
    input: z.object({
      todos: z.array(
        z.object({
          id: z.string().optional(),
          content: z.string().min(1),
          status: z.enum(["pending", "in_progress", "completed", "cancelled"]).default("pending"),
        }),
      ),
    }),
    async run({ todos }, { session }) {
      // A task without an id gets its position, counted from 1: the third becomes `3`. An id the
      // model gave is kept.
      const list = todos.map((todo, index) => ({ ...todo, id: todo.id ?? String(index + 1) }));
      conversations.saveTodos(session.id, list);
      return { output: "La liste est à jour." };
    },
  });
}
