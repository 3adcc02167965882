import type { ListedModel } from "../../state/models/context";
import { providerRank } from "../../state/models/providers";
import { tolvoSupportsRequiredAttachments } from "../../state/models/reference";

/** Others can't be chosen anywhere: pieces are pictures and PDF files. */
export const readableModels = (models: readonly ListedModel[]) =>
  models.filter(tolvoSupportsRequiredAttachments);

export const referenceOf = ({ id, provider }: ListedModel) => ({
  providerID: provider.id,
  modelID: id,
});

/** How a list of models is searched, and stands under its providers. */
export const modelListRules = {
  filterKeys: ["provider.name", "name", "id"],
  groupBy: ({ provider }: ListedModel) => provider.id,
  sortBy: (a: ListedModel, b: ListedModel) => a.name.localeCompare(b.name),
  sortGroupsBy: (a: { category: string }, b: { category: string }) =>
    providerRank(a.category) - providerRank(b.category),
};
