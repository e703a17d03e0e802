/*
 * Registers a lead tab with an empty template, resting on `ProjectTabBase`.
 */
import { Component } from '@angular/core';
import { ProjectTabBase } from '../project-tab.base';

@Component({ selector: 'app-client-project-lead', template: '' })
export class ClientProjectLeadComponent extends ProjectTabBase {}
