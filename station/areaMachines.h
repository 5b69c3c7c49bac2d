// Which machines each area holds, directly or in the areas below it. What is archived there nobody sees.
#pragma once
#include <QHash>
#include <QStringList>

QHash<QString, QStringList> areaMachines();
