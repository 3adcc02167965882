import { untrack } from "solid-js";
import type { McpToolResult } from "../../../data/calls/answers";
import { failureText, tellFailure } from "../../../forms/failure";
import { type CompanyRead, forgetCompany } from "../../company-reads";
import type { SettingsMcp } from "../../tool-caller";
import { callerIn } from "./company-read";

const filled = (text: unknown) => (typeof text === "string" && text.trim() ? text : undefined);

/**
 * Carries out one change of the window's company, tells a refusal, and has what it touched read again.
 * The change gets that company's own caller: the window may show another one before it is done.
 * Gives the answer of a change that was made. `refused` is the title above the books' reason.
 */
export async function changeCompany(
  caller: SettingsMcp,
  touched: CompanyRead,
  change: (company: SettingsMcp) => Promise<McpToolResult>,
  refused?: string,
): Promise<McpToolResult | undefined> {
  const company = callerIn(caller, untrack(caller.currentWorkdir) ?? "");
  try {
    const answer = await change(company);
    if (answer.status === "OK") return answer;
    const reason = filled(answer.message) ?? filled(answer.error) ?? "Erreur inconnue";
    tellFailure(failureText(reason), refused);
  } catch (error) {
    tellFailure(failureText(error));
  } finally {
    // Never before: a read begun meanwhile would bring back what was there before the change.
    forgetCompany(company, touched);
  }
  return undefined;
}
