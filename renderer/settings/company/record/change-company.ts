import { untrack } from "solid-js";
import { isMcpError, type McpToolResult, mcpErrorText } from "../../../data/calls/answers";
import { failureText, tellFailure } from "../../../forms/failure";
import { type CompanyRead, forgetCompany } from "../../company-reads";
import type { SettingsMcp } from "../../tool-caller";
import { callerIn } from "./company-read";

/**
 * Carries out one change of the window's company, tells a refusal, and has what it touched read again.
 * The change gets that company's own caller: the window may show another one before it is done.
 * Gives the answer of a change that was made. `refused` is the title above the books' reason.
 */
export async function changeCompany<Told extends object>(
  caller: SettingsMcp,
  touched: CompanyRead,
  change: (company: SettingsMcp) => Promise<McpToolResult<Told>>,
  refused?: string,
): Promise<Told | undefined> {
  const company = callerIn(caller, untrack(caller.currentWorkdir) ?? "");
  try {
    const answer = await change(company);
    if (!isMcpError(answer)) return answer;
    tellFailure(failureText(mcpErrorText(answer)), refused);
  } catch (error) {
    tellFailure(failureText(error));
  } finally {
    // Never before: a read begun meanwhile would bring back what was there before the change.
    forgetCompany(company, touched);
  }
  return undefined;
}
