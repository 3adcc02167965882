import { useParams } from "@solidjs/router";
import type { McpToolResult } from "../data/calls/answers";
import { useAuthFetcher } from "../data/calls/auth-fetcher";
import { callTool } from "../data/calls/tool-calls";
import { decode64 } from "../foundation/base64";
import { usePlatform } from "../foundation/platform/context";
import type { Fields } from "../foundation/values";
import { getSirenFromWorktree } from "../state/layout/company-folder";
import { useServerSDK } from "../sync/bundles/contexts";

export type SettingsMcp = ReturnType<typeof useSettingsMcp>;

/** Calls the accounting tools for the company that the window shows: once, and for no session. */
export function useSettingsMcp() {
  const params = useParams<{ dir?: string }>();
  const platform = usePlatform();
  const { url } = useServerSDK();
  const fetch = useAuthFetcher();
  const currentWorkdir = () => decode64(params.dir);

  return {
    currentWorkdir,
    currentSiren: () => getSirenFromWorktree(currentWorkdir() ?? ""),
    /** For a company that the window may have left meanwhile, with its `directory`. */
    async mcpCall(
      tool: string,
      args: Fields = {},
      directory = currentWorkdir(),
    ): Promise<McpToolResult> {
      if (!directory) return { status: "ERROR", error: "No workdir" };
      return callTool({ fetch, platform, sdk: { directory, url } }, { tool, args }, 1);
    },
  };
}
