/*
 * Shows the success toast after a provider was connected or disconnected, both made from one
 * function.
 */
import type { Translate } from "../../i18n/template";
import { showToast } from "../../kit/toast/toast";

const told = (state: "connected" | "disconnected") => (t: Translate, provider: string) => {
  // The dictionary keys use both forms of the verb, as in
  // "provider.connect.toast.connected.title".
  const action = state === "connected" ? "connect" : "disconnect";
  showToast({
    variant: "success",
    icon: "circle-check",
    title: t(`provider.${action}.toast.${state}.title` as Parameters<Translate>[0], { provider }),
    description: t(`provider.${action}.toast.${state}.description` as Parameters<Translate>[0], {
      provider,
    }),
  });
};

export const providerConnected = told("connected");
export const providerDisconnected = told("disconnected");
