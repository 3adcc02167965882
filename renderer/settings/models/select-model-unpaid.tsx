/*
 * Shows a picker in two halves: the readable models of the model state that is passed in, and
 * below them the popular providers. Choosing a model sets it and closes the dialog; choosing a
 * provider hands over to the provider dialog, already at its connect view. The button at the end
 * opens that dialog without a provider picked.
 */
import { useLanguage } from "../../foundation/language/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogBody } from "../../kit/dialog/tolvo-dialog";
import { Icon } from "../../kit/icons/icon";
import { providerNoteKey } from "../../kit/icons/provider-notes";
import { TolvoProviderRowLead } from "../../kit/icons/provider-row-lead";
import { List } from "../../kit/list/list";
import { TolvoTag } from "../../kit/tag/tag";
import { Tooltip } from "../../kit/tooltip/tooltip";
import type { useLocal } from "../../state/models/local";
import { providerRank, useProviders } from "../../state/models/providers";
import { ReadyList } from "../blocks/ready-list";
import { openProviderDialog } from "../providers/provider-dialog";
import { ModelTooltip } from "./model-tooltip";
import { readableModels, referenceOf } from "./readable-models";
import "./models.css";

/** While no provider is paid: its free models to choose from, and the providers that have more. */
export default function DialogSelectModelUnpaid(props: {
  /**
   * The caller's own model state, so a choice made here reaches the place that opened the dialog.
   * Only the type of useLocal is imported.
   */
  model: ReturnType<typeof useLocal>["model"];
}) {
  const dialog = useDialog();
  const providers = useProviders();
  const { t } = useLanguage();

  // Row keys join provider and model id, because two providers may list a model under the same id:
  // "a:x" and "b:x" stay apart. The free tag is put on each row without a check, so the dialog
  // counts on being opened only while the listed models are free.
  return (
    <TolvoDialog title={t("dialog.model.select.title")} variant="picker">
      <TolvoDialogBody>
        <h3 class="tolvo-canon-section-title">{t("dialog.model.unpaid.freeModels.title")}</h3>
        <ReadyList
          items={() => readableModels(props.model.list())}
          key={(model) => `${model.provider.id}:${model.id}`}
          current={props.model.current()}
          itemWrapper={(model, row) => (
            <Tooltip placement="right-start" gutter={12} value={<ModelTooltip model={model} />}>
              {row}
            </Tooltip>
          )}
          onSelect={(model) => {
            // The state takes the pair of ids, not the listed model itself.
            props.model.set(referenceOf(model), { recent: true });
            dialog.close();
          }}
        >
          {(model) => (
            <>
              {model.name}
              <TolvoTag data-plain="true">{t("model.tag.free")}</TolvoTag>
              {model.latest && <TolvoTag data-plain="true">{t("model.tag.latest")}</TolvoTag>}
            </>
          )}
        </ReadyList>
      </TolvoDialogBody>
      <TolvoDialogBody>
        <h3 class="tolvo-canon-section-title">{t("dialog.model.unpaid.addMore.title")}</h3>
        <List
          items={providers.popular}
          key={({ id }) => id}
          sortBy={(a, b) => providerRank(a.id) - providerRank(b.id)}
          activeIcon="plus-small"
          onSelect={({ id }) => openProviderDialog(dialog, { kind: "connect", provider: id })}
        >
          {({ id, name }) => {
            // Not each provider has a note; without a key nothing is looked up and the row has no
            // description.
            const note = providerNoteKey(id);
            return <TolvoProviderRowLead id={id} name={name} description={note && t(note)} />;
          }}
        </List>
        <TolvoButton variant="ghost" onClick={() => openProviderDialog(dialog)}>
          <Icon name="dot-grid" />
          {t("dialog.provider.viewAll")}
        </TolvoButton>
      </TolvoDialogBody>
    </TolvoDialog>
  );
}
