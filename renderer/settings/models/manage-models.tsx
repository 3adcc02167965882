/*
 * Draws a searchable list of models, grouped by provider, and sets which of them are visible.
 * Visibility is read from and written to the models context by reference, so the dialog keeps no
 * copy and a change counts at once. Selecting a row flips one model, while the switch in a group's
 * header sets all listed models of that provider.
 */
import { useLanguage } from "../../foundation/language/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog } from "../../kit/dialog/tolvo-dialog";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { List } from "../../kit/list/list";
import { Switch } from "../../kit/switch/switch";
import { Tooltip } from "../../kit/tooltip/tooltip";
import { type ListedModel, useModels } from "../../state/models/context";
import { openProviderDialog } from "../providers/provider-dialog";
import { modelListRules, readableModels, referenceOf } from "./readable-models";
import "./models.css";

/** Shows and hides models of the prompt's selector, one by one or by provider. */
export default function DialogManageModels() {
  const dialog = useDialog();
  const models = useModels();
  const { t } = useLanguage();
  // The list and the provider switches share this selection, so a model that readableModels leaves
  // out is neither shown nor changed here.
  const listed = () => readableModels(models.list());
  const isVisible = (model: ListedModel) => models.visible(referenceOf(model));

  /** All models of a provider at once, those included that a search hides. */
  function ProviderSwitch(props: { id: string }) {
    // The id comes from the category of the list's group, so modelListRules has to group by
    // provider id. With any other category nothing would match and the header would have no name.
    const own = () => listed().filter(({ provider }) => provider.id === props.id);
    // The header knows only the id, so the name is taken from the provider's first model; it is
    // empty if there is none.
    const name = () => own()[0]?.provider.name ?? "";
    return (
      <div class="manage-models-provider">
        {name()}
        <Tooltip
          value={t("dialog.model.manage.provider.toggle", { provider: name() })}
          placement="top"
        >
          <Switch
            hideLabel
            checked={own().every(isVisible)}
            onChange={(shown) => {
              // Sets all to the same value and does not flip each one. With two of three models
              // shown the switch is off, so a press shows all three, and the next press hides all
              // three.
              for (const model of own()) models.setVisibility(referenceOf(model), shown);
            }}
          >
            {name()}
          </Switch>
        </Tooltip>
      </div>
    );
  }

  return (
    <TolvoDialog
      title={t("dialog.model.manage")}
      description={`${t("dialog.model.manage.description")} Seuls les modèles compatibles avec la lecture des images et des PDF sont affichés.`}
      variant="picker"
      action={
        <TolvoButton size="small" onClick={() => openProviderDialog(dialog)}>
          <OutlineIcon name="plus" />
          {t("command.provider.connect")}
        </TolvoButton>
      }
    >
      <List
        {...modelListRules}
        search={{ placeholder: t("dialog.model.search.placeholder"), autofocus: true }}
        emptyMessage={t("dialog.model.empty")}
        items={listed}
        key={(model) => `${model.provider.id}:${model.id}`}
        groupHeader={(group) => <ProviderSwitch id={group.category} />}
        onSelect={(model) => models.setVisibility(referenceOf(model), !isVisible(model))}
      >
        {(model) => (
          <div class="manage-models-row">
            <span>
              {model.name}
              <span class="sr-only">
                {", "}
                {t(`dialog.model.manage.${isVisible(model) ? "shown" : "hidden"}`)}
              </span>
            </span>
            {/* The row is the control: a press anywhere on it toggles the model. */}
            <span inert>
              <Switch checked={isVisible(model)} />
            </span>
          </div>
        )}
      </List>
    </TolvoDialog>
  );
}
