import { z } from 'zod';
import {
  ArtifactTypeWire,
  ExtractionIdWire,
  ExtractionMetaWire,
  GenericArtifactItemWire,
  LensWire,
} from '../records';
import { Id } from '../session';
import { Done, Empty, Generation, OfSession, OutputLanguage } from './common';

const LensName = z.string().min(1).max(64);

const ArtifactTypeIds = z.array(Id).min(1).max(32);

/** Without an `extractionId` the session's primary reading is meant. */
const OfArtifact = z.object({
  sessionId: Id,
  artifactTypeId: Id,
  extractionId: ExtractionIdWire.optional(),
});

const Items = z.object({ items: z.array(GenericArtifactItemWire) });

const OneExtraction = z.object({ extraction: ExtractionMetaWire });

/** A session read through a lens is an "extraction" in files and requests, a reading on screen. */
export const readings = {
  'lenses:list': { input: Empty, output: z.object({ lenses: z.array(LensWire) }) },
  'lenses:createPreset': {
    input: z.strictObject({ name: LensName, basedOn: Id, artifactTypeIds: ArtifactTypeIds }),
    output: z.object({ lens: LensWire }),
  },
  'lenses:update': {
    input: z.strictObject({
      id: Id,
      name: LensName.optional(),
      artifactTypeIds: ArtifactTypeIds.optional(),
    }),
    output: z.object({ lens: LensWire }),
  },
  'lenses:delete': { input: z.strictObject({ id: Id }), output: Done },
  'artifactTypes:list': {
    input: Empty,
    output: z.object({ artifactTypes: z.array(ArtifactTypeWire) }),
  },

  'extractions:list': {
    input: OfSession,
    output: z.object({ extractions: z.array(ExtractionMetaWire) }),
  },
  'extractions:create': {
    input: z.object({
      sessionId: Id,
      lensId: Id,
      label: z.string().max(128).optional(),
      outputLanguage: OutputLanguage.optional(),
    }),
    output: OneExtraction,
  },
  'extractions:run': {
    input: z.object({
      sessionId: Id,
      extractionId: ExtractionIdWire,
      // For this run only: the reading keeps its own lens.
      lensId: Id.optional(),
      outputLanguage: OutputLanguage.optional(),
    }),
    output: Done,
  },
  'extractions:setLens': {
    input: z.object({ sessionId: Id, extractionId: ExtractionIdWire, lensId: Id }),
    output: OneExtraction,
  },
  'extractions:delete': {
    input: z.object({ sessionId: Id, extractionId: ExtractionIdWire }),
    output: Done,
  },

  'artifact:get': { input: OfArtifact, output: z.object({ artifact: Items.nullable() }) },
  'artifact:generate': {
    input: OfArtifact.extend({ outputLanguage: OutputLanguage.optional() }),
    output: Generation.extend(Items.shape),
  },
  'artifact:updateItem': {
    input: OfArtifact.extend({
      itemId: Id,
      // An empty value removes the field.
      fields: z.record(z.string().min(1).max(64), z.string().max(4096)).optional(),
      dismissed: z.boolean().optional(),
      reviewed: z.boolean().optional(),
    }),
    output: Items,
  },
};
