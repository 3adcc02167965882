import { DialogSelectModel } from "../../composer/models/model-selector";
import type { CommandOption } from "../../foundation/commands/registry";
import { useLanguage } from "../../foundation/language/context";
import { useSettings } from "../../foundation/settings/context";
import { useDialog } from "../../kit/dialog/stack";
import { showToast } from "../../kit/toast/toast";
import { useLocal } from "../../state/models/local";
import { usePermission } from "../../state/permissions/context";
import { useSDK } from "../../sync/bundles/contexts";
import type { ShownSession } from "../shown-session";

/** Who answers, with what effort, and what needs no question. */
export function agentCommands(shown: ShownSession) {
  const { directory } = useSDK();
  const { t } = useLanguage();
  const { visibility } = useSettings();
  const dialog = useDialog();
  const local = useLocal();
  const permission = usePermission();

  const isAccepting = () => {
    const sessionID = shown.id();
    return sessionID
      ? permission.isAutoAccepting(sessionID, directory)
      : permission.isAutoAcceptingDirectory(directory);
  };
  function toggleAccepting() {
    const sessionID = shown.id();
    if (sessionID) permission.toggleAutoAccept(sessionID, directory);
    else permission.toggleAutoAcceptDirectory(directory);
    const state = isAccepting() ? "on" : "off";
    showToast({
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
      title: t(`command.permissions.autoaccept.${isAccepting() ? "disable" : "enable"}`),
      description: t("command.permissions.autoaccept.description"),
      category: t("command.category.permissions"),
      keybind: "mod+shift+a",
      onSelect: toggleAccepting,
    },
  ];
}
