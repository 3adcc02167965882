import type { Model } from "../client/records";
import { type Entry, recent, textOf, toolParts } from "./conversation";

export const summaryRequest = `Tu résumes une conversation entre un utilisateur et l’assistant qui tient les comptes de sa société. L’assistant poursuivra avec ce seul résumé : n’omets rien qui compte, n’ajoute rien.

Écris dans la langue de l’utilisateur, en sections courtes :
- ce que l’utilisateur demande, avec ses consignes ;
- ce qui est fait, avec les identifiants, dates et montants exacts ;
- ce qui reste à faire ;
- les doutes et les questions ouvertes.`;

/** Whether the next call might no longer fit into the model's window. */
export function isNearlyFull(entries: readonly Entry[], { limit }: Model): boolean {
  const last = recent(entries).entries.findLast(({ info }) => info.role === "assistant")?.info;
  if (last?.role !== "assistant") return false;
  const { input, output, reasoning, cache } = last.tokens;
  return input + output + reasoning + cache.read + cache.write > limit.context * 0.85;
}

/** The conversation as a text: long answers of tools are cut, files left out. */
export function transcript(entries: readonly Entry[]): string {
  const { summary, entries: rest } = recent(entries);
  const told = rest.flatMap((entry) => {
    const text = textOf(entry);
    const calls = toolParts(entry).map(({ tool, state }) => {
      const result =
        state.status === "completed" ? state.output : state.status === "error" ? state.error : "";
      return `[${tool} ${cut(JSON.stringify(state.input))}]\n${cut(result)}`;
    });
    const author = entry.info.role === "user" ? "Utilisateur" : "Assistant";
    return text || calls.length > 0 ? [`${author} : ${[text, ...calls].join("\n")}`] : [];
  });
  return [...(summary ? [`Déjà résumé :\n${summary}`] : []), ...told].join("\n\n");
}

function cut(text: string): string {
  return text.length > 2000 ? `${text.slice(0, 2000)}…` : text;
}
