/** Names the tests that passed only at another try, and why they had failed: they count as passed, and may hide a fault. */
export default class RetriedTests {
  /** @param {readonly import('vitest/node').TestModule[]} modules */
  onTestRunEnd(modules) {
    for (const module of modules) {
      for (const test of module.children.allTests('passed')) {
        const { flaky, retryCount } = test.diagnostic() ?? {};
        if (!flaky) continue;
        const [failure] = test.result().errors ?? [];
        console.log(
          `Passed at try ${(retryCount ?? 0) + 1}: ${module.relativeModuleId} > ${test.fullName}\n  ${failure?.message}`,
        );
      }
    }
  }
}
