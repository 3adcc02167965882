import { z } from "zod";
import { savedView } from "./saved-view";

export const forms = savedView({
  name: "formulaires",
  label: "Formulaires fiscaux",
  params: z.object({}),
  statement: () => ({
    sql: `SELECT code, label, form_type, frequency, cerfa,
            (metadata->>'display_order')::integer AS display_order, regime
          FROM ref_fiscal_form WHERE is_active ORDER BY display_order, code`,
  }),
});
