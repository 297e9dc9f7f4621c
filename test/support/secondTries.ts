import type { Reporter, TestCase, Vitest } from 'vitest/node';

/** Shows why tests have failed that then passed on a second try; otherwise nobody would read of them. */
export default class SecondTries implements Reporter {
  #vitest!: Vitest;
  readonly #flaky: TestCase[] = [];

  onInit(vitest: Vitest): void {
    this.#vitest = vitest;
  }

  onTestCaseResult(test: TestCase): void {
    if (test.diagnostic()?.flaky) this.#flaky.push(test);
  }

  onTestRunEnd(): void {
    const { logger } = this.#vitest;
    for (const test of this.#flaky) {
      logger.error(`\n PASSED ONLY ON THE SECOND TRY  ${test.module.relativeModuleId} > ${test.fullName}`);
      for (const error of test.result().errors ?? []) logger.printError(error, { project: test.project });
    }
  }
}
