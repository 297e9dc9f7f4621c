import { createHmac } from 'node:crypto';

/** The file of the service's folder with the key by which the launcher knows the service. Nobody ever sends or types it. */
export const PROOF_KEY = 'proof.key';

/** The header of an answer that has it. */
export const PROOF_HEADER = 'orvane-proof';

/**
 * What only a service with the key can answer, and only at its own port: else another user's program could pass the
 * question on to a service elsewhere.
 */
export const proofOf = (key: string, question: string, port: number) =>
  createHmac('sha256', key).update(`${port} ${question}`).digest('base64url');
