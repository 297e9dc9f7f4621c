import { TestRunner, type RunnerTestCase } from 'vitest';

/** Says with each failure what the running clients showed, before they end. */
export default class ExplainingRunner extends TestRunner {
  async onTaskFinished({ result }: RunnerTestCase): Promise<void> {
    if (result?.state !== 'fail') return;
    // Each test file loads its own copy; one imported above would know none of its clients.
    const { Client } = await import('./client');
    const clients = await Promise.all([...Client.running].map((client) => client.describe()));
    const error = result.errors!.at(-1)!;
    error.message = [error.message, ...clients].join('\n\n');
  }
}
