import { untrack } from "solid-js";
import { isMcpError, type McpToolResult, mcpErrorText } from "../../../data/calls/answers";
import { failureText, tellFailure } from "../../../forms/failure";
import { listen } from "../../../foundation/window-events";
import { toaster } from "../../../kit/toast/toast";
import { type CompanyRead, forgetCompany } from "../../company-reads";
import type { SettingsMcp } from "../../tool-caller";
import { callerIn } from "./company-read";

/** The notice of the last refusal: it is over once a change is made, or another company shown. */
let refusal: number | undefined;

function endRefusal() {
  if (refusal !== undefined) toaster.dismiss(refusal);
  refusal = undefined;
}

if (typeof window !== "undefined") listen("tolvo-company-scope-changed", endRefusal);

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
    if (!isMcpError(answer)) {
      endRefusal();
      return answer;
    }
    refusal = tellFailure(failureText(mcpErrorText(answer)), refused);
  } catch (error) {
    refusal = tellFailure(failureText(error));
  } finally {
    // Never before: a read begun meanwhile would bring back what was there before the change.
    forgetCompany(company, touched);
  }
  return undefined;
}
