import { stat } from "node:fs/promises";
import { z } from "zod";
import { lines, readDocument } from "../../documents/read-document";
import { builtIn, shorten } from "./tool";

const most = 2000;
const mostPages = 20;

export const read = builtIn({
  name: "read",
  description:
    "Lit un fichier : un texte avec ses numéros de ligne, un PDF ou une image tels quels. `offset` est la première ligne voulue (à partir de 1), `limit` le nombre de lignes ; dans un PDF, des pages.",
  input: z.object({
    filePath: z.string().min(1),
    offset: z.number().int().min(1).optional(),
    limit: z.number().int().min(1).optional(),
  }),
  parallel: true,
  async run({ filePath, offset: from, limit: count }, scope) {
    const { path, name: title } = await scope.locate(filePath, "read");
    await scope.require({ permission: "read", patterns: [title] });
    if ((await stat(path)).isDirectory()) {
      throw new Error("C’est un dossier : listez son contenu.");
    }
    const document = await readDocument(path);
    const offset = from ?? 1;
    if (document.kind === "file") {
      const isPart = document.file.mediaType === "application/pdf" && (from ?? count) !== undefined;
      const pages = { first: offset, last: offset + (count ?? mostPages) - 1 };
      return {
        title,
        output: "Le fichier est joint à la suite.",
        attachments: [path],
        ...(isPart && { metadata: { pages } }),
      };
    }
    const limit = count ?? most;
    const total = document.text.split("\n").length;
    const numbered = lines(document.text, offset, offset + limit - 1)
      .split("\n")
      .map((line, index) => `${offset + index}\t${line}`)
      .join("\n");
    const rest = offset + limit - 1 < total ? `\n\n[Le fichier compte ${total} lignes.]` : "";
    return { title, output: shorten(numbered, "Lisez la suite avec `offset`.") + rest };
  },
});
