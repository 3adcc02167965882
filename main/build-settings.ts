import type { ReleaseChannel } from "../bridge/shell";

/** Settings fixed by the build, which writes their values in place of these variables. */
const channel = process.env.TOLVO_BUILD_CHANNEL;

export const releaseChannel: ReleaseChannel =
  channel === "beta" || channel === "prod" ? channel : "dev";

/** Opens the agent configuration of packaged builds; empty in a build without one. */
export const configPackPhrase = process.env.TOLVO_BUILD_PACK_PHRASE ?? "";

/** Base address of the cloud that usage events go to; empty = they stay here. */
export const cloudSetting = process.env.TOLVO_BUILD_CLOUD_URL ?? "";

/** The agent server's install script for WSL distributions, and its digest; empty = none. */
export const wslInstaller = {
  address: process.env.TOLVO_BUILD_WSL_INSTALLER ?? "",
  sha256: process.env.TOLVO_BUILD_WSL_INSTALLER_SHA256 ?? "",
};

/** Where newer releases are found, and the key that they are signed with; empty = it stays as it is. */
export const releaseFeed = {
  address: process.env.TOLVO_BUILD_FEED_URL ?? "",
  publicKey: process.env.TOLVO_BUILD_FEED_KEY ?? "",
};
