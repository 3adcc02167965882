import { isDeclarationFormGroup } from "../../platform/accounting/records/declarations";
import type { ToolPresentation } from "../../platform/accounting/records/presentation";

const codeOf = (value: unknown) =>
  String(value ?? "")
    .trim()
    .toUpperCase();

/** The form that a call prepared. Of an annual return it is the one form that holds data, if it is one. */
export function declarationPresentationFormCode(presentation: ToolPresentation): string | null {
  const { form_code, params } = presentation;
  const visible = params?.visible_forms;
  const forms = (Array.isArray(visible) ? visible : String(visible ?? "").split(","))
    .map(codeOf)
    .filter(Boolean);
  const only = forms.length === 1 ? forms[0] : undefined;
  const code = codeOf(form_code);
  if (code && !isDeclarationFormGroup(code)) return code;
  return (only ?? code) || null;
}
