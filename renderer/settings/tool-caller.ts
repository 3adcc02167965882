/*
 * Lets the settings call accounting tools in a company's folder. The folder comes from the route's
 * encoded `dir`, and `callTool` gets it together with the server's address, the platform and the
 * authenticated fetcher. The hook has to be called where the router and these contexts are
 * present; the functions it returns can be called later.
 */
import { useParams } from "@solidjs/router";
import type {
  ActionName,
  ToolAnswer,
  ToolArguments,
  ToolName,
} from "../../platform/accounting/calls";
import type { McpToolResult } from "../data/calls/answers";
import { useAuthFetcher } from "../data/calls/auth-fetcher";
import { callTool } from "../data/calls/tool-calls";
import { decode64 } from "../foundation/base64";
import { usePlatform } from "../foundation/platform/context";
import { getSirenFromWorktree } from "../state/layout/company-folder";
import { useServerSDK } from "../sync/bundles/contexts";

/** Calls the accounting tools for the company that the window shows: once, and for no session. */
export interface SettingsMcp {
  currentWorkdir(): string | undefined;
  currentSiren(): string | undefined;
  /** For a company that the window may have left meanwhile, with its `directory`. */
  mcpCall<Name extends ToolName, const Action extends ActionName<Name>>(
    tool: Name,
    args: ToolArguments<Name, Action>,
    directory?: string,
  ): Promise<McpToolResult<ToolAnswer<Name, Action>>>;
}

export function useSettingsMcp(): SettingsMcp {
  const params = useParams<{ dir?: string }>();
  const platform = usePlatform();
  const { url } = useServerSDK();
  // Hides the global `fetch` within this hook, so tool calls go out through the authenticated one.
  const fetch = useAuthFetcher();
  // A function, so each call decodes the folder that the route has at that moment.
  const currentWorkdir = () => decode64(params.dir);

  return {
    currentWorkdir,
    currentSiren: () => getSirenFromWorktree(currentWorkdir() ?? ""),
    // The default is worked out when the call is made. A caller that began in one company passes
    // its folder, or the call would go to the one now shown.
    async mcpCall(tool, args, directory = currentWorkdir()) {
      // Without a folder the caller gets an error as an ordinary answer, and nothing is sent.
      if (!directory) return { status: "ERROR", error: "No workdir" };
      return callTool({ fetch, platform, sdk: { directory, url } }, { tool, args }, 1);
    },
  };
}
