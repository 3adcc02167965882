import { z } from "zod";

/** What a tool takes, as the agent reads it with every request: nothing that tells it nothing. */
export function toJsonSchema(schema: z.ZodType): Record<string, unknown> {
  const { $schema: _, ...rest } = z.toJSONSchema(schema, {
    io: "input",
    unrepresentable: "any",
    override: ({ zodSchema, jsonSchema }) => {
      if (jsonSchema.minimum === Number.MIN_SAFE_INTEGER) delete jsonSchema.minimum;
      if (jsonSchema.maximum === Number.MAX_SAFE_INTEGER) delete jsonSchema.maximum;
      if (jsonSchema.minLength === 1) delete jsonSchema.minLength;
      if (zodSchema instanceof z.ZodRecord) {
        delete jsonSchema.propertyNames;
        const { additionalProperties: values = {} } = jsonSchema;
        if (Object.keys(values).length === 0) delete jsonSchema.additionalProperties;
      }
      if (!(zodSchema instanceof z.ZodObject)) return;
      const missing = Object.keys(zodSchema.shape).filter(
        (key) => !zodSchema.shape[key].safeParse(undefined).success,
      );
      // Fields of several steps count as optional for the library.
      if (missing.length > 0) jsonSchema.required = missing;
      for (const key of Object.keys(jsonSchema.properties ?? {})) {
        if (zodSchema.shape[key].meta()?.forPages) delete jsonSchema.properties?.[key];
      }
    },
  });
  return rest;
}
