/*
 * Saves a view into the working folder and, for the agent, has it shown. The order matters: the
 * path is settled and the content checked before anything is written, so a refusal leaves the
 * folder's file as it was. A user's text skips the check and gets only its path back.
 */
import { z } from "zod";
import { writeWhole } from "../../files";
import { verbatim } from "../core/fields";
import { Refusal } from "../core/refusal";
import { plain, type SimpleTool } from "../core/tool";
import { placeInFolder, relativePath } from "../core/working-folder";
import { parseMdx } from "../records/view-file";
import { viewFaults } from "./check-view";

export const viewWrite = {
  name: "view_write",
  description:
    "Writes an analytic view (.mdx) into the working folder, once all that it holds can be shown, " +
    "and opens it for the user.",
  domain: "workflow",
  operation: plain({
    label: "Vue enregistrée",
    params: z.object({ path: verbatim, content: verbatim }),
    run: async ({ path, content }, call) => {
      // The ending counts in any case, so Marge.MDX is accepted too.
      if (!path.toLowerCase().endsWith(".mdx")) {
        throw new Refusal("Seules les vues (fichiers .mdx) peuvent être enregistrées ici.");
      }
      const { company, caller } = call;
      const folder = caller.folder ?? company.folder;
      const target = await placeInFolder(folder, path);
      // Users see what is wrong, and may go on another day.
      const byAgent = caller.actor === "LLM";
      // The check runs the sources of the view on the company's books, so a view can be refused
      // for a column that its source doesn't give.
      const faults = byAgent ? await viewFaults(call, content) : [];
      if (faults.length > 0) {
        throw new Refusal(`La vue n’est pas enregistrée.\n${faults.join("\n")}`);
      }
      await writeWhole(target, content);
      const relative_path = await relativePath(folder, target);
      if (!byAgent) return { relative_path };
      // The check has already parsed this same text and would have refused one that can't be
      // parsed, so the title and icon can be read here.
      const { title, icon } = parseMdx(content).frontmatter;
      return {
        relative_path,
        presentation: { component: "mdx", path: relative_path, label: title, icon, show: true },
      };
    },
  }),
} as const satisfies SimpleTool;
