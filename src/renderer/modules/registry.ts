import type { AppModuleDefinition, Capability } from "@shared/module";

export class ModuleRegistry {
  private readonly definitions = new Map<string, AppModuleDefinition>();

  register(definition: AppModuleDefinition): void {
    if (this.definitions.has(definition.id)) throw new Error(`模块重复注册: ${definition.id}`);
    this.definitions.set(definition.id, definition);
  }

  /** In the order of registration. */
  list(): AppModuleDefinition[] {
    return [...this.definitions.values()];
  }

  get(id: string): AppModuleDefinition | undefined {
    return this.definitions.get(id);
  }

  isAvailable(definition: AppModuleDefinition, has: (capability: Capability) => boolean): boolean {
    return definition.requires.every((capability) => has(capability));
  }
}

export const moduleRegistry = new ModuleRegistry();
