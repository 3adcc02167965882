import { stat } from "node:fs/promises";
import { z } from "zod";
import { readableLines, readDocument } from "../../documents/read-document";
import { builtIn } from "./tool";

const most = 2000;
const mostPages = 20;
/** In letters. */
const longest = 50_000;

export const read = builtIn({
  name: "read",
  description:
    "Lit le fichier `filePath` : un texte avec ses numéros de ligne, un PDF ou une image tels quels. `offset` est la première ligne voulue (à partir de 1), `limit` le nombre de lignes ; dans un PDF ou un scan de plusieurs pages, des pages.",
  input: z.object({
    filePath: z.string().min(1),
    offset: z.number().int().min(1).optional(),
    limit: z.number().int().min(1).optional(),
  }),
  parallel: true,
  asksItself: true,
  async run({ filePath, offset: from, limit: count }, scope) {
    const { path, name: title } = await scope.locate(filePath, "read");
    await scope.require({ permission: "read", patterns: [title] });
    if ((await stat(path)).isDirectory()) {
      throw new Error("C’est un dossier : listez son contenu.");
    }
    const document = await readDocument(path, (from ?? count) !== undefined);
    const offset = from ?? 1;
    if (document.kind === "file") {
      const hasPages = /pdf|tiff/.test(document.file.mediaType);
      const isPart = hasPages && (from ?? count) !== undefined;
      const pages = { first: offset, last: offset + (count ?? mostPages) - 1 };
      return {
        title,
        output: "Le fichier est joint à la suite.",
        attachments: [path],
        ...(isPart && { metadata: { pages } }),
      };
    }
    const lines = readableLines(document.text);
    const shown: string[] = [];
    let room = longest;
    for (const line of lines.slice(offset - 1, offset - 1 + (count ?? most))) {
      room -= line.length;
      if (room < 0) break;
      shown.push(`${offset + shown.length}\t${line}`);
    }
    const next = offset + shown.length;
    if (next > lines.length && shown.length > 0) return { title, output: shown.join("\n") };
    const rest = next > lines.length ? "" : ` Lis la suite dès \`offset\` ${next}.`;
    return {
      title,
      output: [...shown, "", `[Le fichier compte ${lines.length} lignes.${rest}]`].join("\n"),
    };
  },
});
