/*
 * Offers the server's providers in a searchable list, with an extra entry for declaring one's own.
 * Choosing a row opens the next dialog through props.open: the custom form for the extra entry,
 * the connection dialog for the rest. The list does the searching, grouping and sorting with the
 * functions given to it here.
 */
import { useLanguage } from "../../foundation/language/context";
import { TolvoDialog } from "../../kit/dialog/tolvo-dialog";
import { providerNoteKey } from "../../kit/icons/provider-notes";
import { TolvoProviderRowLead } from "../../kit/icons/provider-row-lead";
import { List } from "../../kit/list/list";
import { popularProviders, providerRank, useProviders } from "../../state/models/providers";
import type { ProviderViewProps } from "./view";

/**
 * The leading underscore keeps it apart from declared providers, whose ids must begin with a
 * letter or a digit.
 */
const CUSTOM_ID = "_custom";

interface Choice {
  readonly id: string;
  readonly name: string;
}

/** Every provider that the agent server knows, the usual ones first. */
export default function DialogSelectProvider(props: ProviderViewProps) {
  const providers = useProviders();
  const { t } = useLanguage();

  // Puts the custom entry at -1, ahead of every rank from 0 up. Equal ranks are then ordered by
  // name.
  const rank = ({ id }: Choice) => (id === CUSTOM_ID ? -1 : providerRank(id));
  // Decides a choice's group and also the order of groups: the one holding a popular provider
  // comes first.
  const isPopular = ({ id }: Choice) => popularProviders.includes(id);
  // A function, so that the list can read the providers again when they change.
  const choices = (): Choice[] => [
    { id: CUSTOM_ID, name: t("provider.custom.title") },
    ...[...providers.all().values()].map(({ id, name }) => ({ id, name })),
  ];
  // Gives undefined for a provider without a note, and its row then has no description.
  const describe = ({ id }: Choice) => {
    if (id === CUSTOM_ID) return t("settings.providers.custom.description");
    const note = providerNoteKey(id);
    return note && t(note);
  };

  return (
    <TolvoDialog title={t("command.provider.connect")} variant="picker">
      <List<Choice>
        search={{ placeholder: t("dialog.provider.search.placeholder"), autofocus: true }}
        emptyMessage={t("dialog.provider.empty")}
        activeIcon="plus-small"
        items={choices}
        key={({ id }) => id}
        filterKeys={["id", "name"]}
        groupBy={(choice) =>
          t(isPopular(choice) ? "dialog.provider.group.popular" : "dialog.provider.group.other")
        }
        sortBy={(a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name)}
        sortGroupsBy={(a, b) => Number(b.items.some(isPopular)) - Number(a.items.some(isPopular))}
        onSelect={({ id }) =>
          props.open(
            id === CUSTOM_ID
              ? { kind: "custom", back: "select" }
              : { kind: "connect", provider: id },
          )
        }
      >
        {(choice) => (
          <TolvoProviderRowLead
            id={choice.id === CUSTOM_ID ? "synthetic" : choice.id}
            name={choice.name}
            description={describe(choice)}
          />
        )}
      </List>
    </TolvoDialog>
  );
}
