/*
 * A tab with an empty template that takes all its behaviour from ProjectTabBase.
 */
import { Component } from '@angular/core';
import { ProjectTabBase } from '../project-tab.base';

@Component({ selector: 'app-client-project-estimate', template: '' })
export class ClientProjectEstimateComponent extends ProjectTabBase {}
