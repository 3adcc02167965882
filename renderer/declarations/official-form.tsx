import { isInstalment } from "../../platform/accounting/records/declarations";
import { MdxFormTable } from "../analytics/official-forms/form-table";
import { SourceCtx } from "../analytics/sources/contexts";
import { createLiveSource } from "../analytics/sources/live-source";
import { SourceError } from "../analytics/sources/source-content";

/** A return as it is printed, from the books as they stand. */
export function OfficialForm(props: { readonly periodId: string; readonly formCode: string }) {
  const { data } = createLiveSource({
    view: "formulaire",
    required: "form_code",
    initialFilters: { period_id: props.periodId, form_code: props.formCode },
  });
  return (
    <SourceCtx.Provider value={data}>
      <div class="source-error">
        <SourceError source={data} />
      </div>
      {/* An instalment has few lines, and none is filled until its amount is told. */}
      <MdxFormTable intent="declarative" showCases hideEmpty={!isInstalment(props.formCode)} />
    </SourceCtx.Provider>
  );
}
