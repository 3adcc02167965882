import { z } from "zod";
import { writeWhole } from "../../files";
import { verbatim } from "../core/fields";
import { Refusal } from "../core/refusal";
import { plain, type SimpleTool } from "../core/tool";
import { placeInFolder, relativePath } from "../core/working-folder";

export const viewWrite = {
  name: "view_write",
  description: "Writes an analytic view (.mdx) into the working folder.",
  domain: "workflow",
  operation: plain({
    label: "Vue enregistrée",
    params: z.object({ path: verbatim, content: verbatim }),
    run: async ({ path, content }, { company }) => {
      if (!path.toLowerCase().endsWith(".mdx")) {
        throw new Refusal("Seules les vues (fichiers .mdx) peuvent être enregistrées ici.");
      }
      const target = await placeInFolder(company.folder, path);
      await writeWhole(target, content);
      return { relative_path: await relativePath(company.folder, target) };
    },
  }),
} as const satisfies SimpleTool;
