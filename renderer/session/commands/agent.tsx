/*
 * Builds the commands for the model, its variant, the agent and the automatic granting of
 * permissions. The contexts are read once, while the returned function makes a new list at each
 * call, so titles and disabled states follow the settings and the language. Switching the
 * permissions on goes through a dialog, switching them off doesn't, and both end in the same
 * toggle.
 */
import { DialogSelectModel } from "../../composer/models/model-selector";
import type { CommandOption } from "../../foundation/commands/registry";
import { useLanguage } from "../../foundation/language/context";
import { useSettings } from "../../foundation/settings/context";
import { useDialog } from "../../kit/dialog/stack";
import { showToast, toaster } from "../../kit/toast/toast";
import { useLocal } from "../../state/models/local";
import { useAllAllowed } from "../../state/permissions/all-allowed";
import { AllowAllDialog } from "./allow-all";

/** Who answers, with what effort, and what needs no question. */
export function agentCommands() {
  const { t } = useLanguage();
  const { visibility } = useSettings();
  const dialog = useDialog();
  const local = useLocal();
  const allAllowed = useAllAllowed();

  // Id of the last toast about permissions, kept between presses so that the next one replaces it:
  // on and then off leaves no outdated "on" beside the new message.
  let notice: number | undefined;
  function toggleAllAllowed() {
    allAllowed.toggle();
    // Read after the toggle, so the toast names the state that was just reached.
    const state = allAllowed.isOn() ? "on" : "off";
    if (notice !== undefined) toaster.dismiss(notice);
    notice = showToast({
      title: t(`toast.permissions.autoaccept.${state}.title`),
      description: t(`toast.permissions.autoaccept.${state}.description`),
    });
  }

  return (): CommandOption[] => [
    {
      id: "model.choose",
      title: t("command.model.choose"),
      description: t("command.model.choose.description"),
      category: t("command.category.model"),
      keybind: "mod+'",
      slash: "model",
      onSelect: () => dialog.show(() => <DialogSelectModel />),
    },
    {
      id: "model.variant.cycle",
      title: t("command.model.variant.cycle"),
      description: t("command.model.variant.cycle.description"),
      category: t("command.category.model"),
      keybind: "shift+mod+d",
      onSelect: local.model.variant.cycle,
    },
    {
      id: "agent.cycle",
      title: t("command.agent.cycle"),
      description: t("command.agent.cycle.description"),
      category: t("command.category.agent"),
      keybind: "mod+.",
      slash: "agent",
      disabled: !visibility.customAgents(),
      onSelect: () => local.agent.move(1),
    },
    {
      id: "agent.cycle.reverse",
      title: t("command.agent.cycle.reverse"),
      description: t("command.agent.cycle.reverse.description"),
      category: t("command.category.agent"),
      keybind: "shift+mod+.",
      disabled: !visibility.customAgents(),
      onSelect: () => local.agent.move(-1),
    },
    {
      id: "permissions.autoaccept",
      title: t(`command.permissions.autoaccept.${allAllowed.isOn() ? "disable" : "enable"}`),
      description: t("command.permissions.autoaccept.description"),
      category: t("command.category.permissions"),
      keybind: "mod+shift+a",
      // The state is asked at the press, not when the list was built. The toggle is handed to the
      // dialog as its confirmation, so closing the dialog without confirming changes nothing.
      onSelect: () =>
        allAllowed.isOn()
          ? toggleAllAllowed()
          : dialog.show(() => <AllowAllDialog onConfirm={toggleAllAllowed} />),
    },
  ];
}
