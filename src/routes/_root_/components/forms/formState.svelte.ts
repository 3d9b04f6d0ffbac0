import { tick } from 'svelte';
import { errorReporter } from '#lib/multi/utils/clientError.ts';
import type { Problems } from '#lib/multi/utils/findProblems.ts';
import { explainFailure, showFailure, type Failures } from './failures.ts';

const commands = { handleGetPin: 'GET_PIN', handleSubmit: 'HANDLE_SUBMIT' };
type StepName = keyof typeof commands;

interface Step {
  /** What is wrong with the fields; nothing is sent then. */
  problems?: Problems;
  failures: Failures;
  act(): Promise<void>;
}

/**
 * What forms do alike that prove who somebody is: one request at a time, a message under each wrong field, a dialog for
 * whatever else fails. `filePath` is the form's name in reports; nothing that was typed ever goes into one.
 */
export class FormState {
  problems = $state<Problems>({});
  running = $state<StepName>();
  element: HTMLFormElement | undefined;
  readonly #report: ReturnType<typeof errorReporter>;

  constructor(filePath: string) {
    this.#report = errorReporter(filePath);
  }

  async run(name: StepName, { problems = {}, failures, act }: Step): Promise<void> {
    if (this.running) return;
    this.problems = problems;
    if (Object.keys(problems).length) return this.#focusProblem();

    const pressed = document.activeElement;
    this.running = name;
    try {
      await act();
    } catch (error) {
      this.#report(error, name, commands[name]);
      const explanation = explainFailure(error, failures);
      const { problem } = explanation;
      if (problem) this.problems = { [problem[0]]: problem[1] };
      this.running = undefined;
      // The dialog gives the focus back to where it was.
      await this.#focusProblem(pressed);
      showFailure(explanation);
    } finally {
      this.running = undefined;
    }
  }

  /** For the form's `oninput`: a message goes as soon as its field is corrected. */
  readonly handleInput = ({ target }: Event): void => {
    if (target instanceof HTMLInputElement && target.name) delete this.problems[target.name];
  };

  async #focusProblem(otherwise?: Element | null): Promise<void> {
    await tick();
    const target = this.element?.querySelector('[aria-invalid]') ?? otherwise;
    if (target instanceof HTMLElement) target.focus();
  }
}
