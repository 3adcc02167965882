import type { Shell } from "../../platform/shell/shell";
import type { Application } from "../application";
import { releaseFeed } from "../build-settings";
import { log } from "../logs/logger";
import { acceptVersion, ownInstallation } from "./installation";
import type { ReleaseFeed } from "./updater";

/** Where this application finds newer releases of itself; none where it can't put them. */
export async function openFeed(
  { shell, channel }: Application,
  restart: () => Promise<void>,
): Promise<ReleaseFeed | undefined> {
  const { app } = shell;
  const { address, publicKey } = releaseFeed;
  const installation = ownInstallation();
  if (!app.packaged || channel === "dev" || !address || !publicKey || !installation)
    return undefined;
  const { createReleaseFeed } = await import("./release-feed");
  return createReleaseFeed({
    address,
    publicKey,
    channel,
    installation,
    currentVersion: app.version,
    restart,
  });
}

/** A version works once its agent server has answered. One that has its first try ends otherwise. */
export async function settleVersion(
  { app }: Shell,
  started: Promise<{ readonly credentials: Promise<unknown> }>,
): Promise<void> {
  try {
    await (await started).credentials;
  } catch {
    if (process.env.TOLVO_TRIED) app.exit(1);
    return;
  }
  const installation = ownInstallation();
  if (!app.packaged || !installation) return;
  await acceptVersion(installation, app.version).catch((error: unknown) => {
    log.error("the version could not be accepted", { error });
  });
}
